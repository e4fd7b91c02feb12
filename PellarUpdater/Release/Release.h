#pragma once

#include "PellarUpdater/AppBundle.h"

// Makes of a program's folder what installed ones take for their update.
namespace Release {

// Writes "Contents/signature", with the developer's private key: a PEM file with an Ed25519 key.
void sign(const AppBundle &bundle, const QString &keyFile);

// Packs a signed bundle, and announces it as the newest. The folder `site` is what the web server at that host offers.
void publish(const AppBundle &bundle, const QString &host, const QString &site);

}
