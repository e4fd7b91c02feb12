#pragma once

#include "PellarUpdater/AppBundle.h"

// The developer's word for every file of a build, in "Contents/signature": an Ed25519 signature over a text that is made anew from the
// disk.
namespace BundleSignature {

// What is signed: for which system the build is, and each file with what is in it. Fails when there is a link or anything else that is
// no file, or a file can't be read.
QByteArray text(const AppBundle &bundle);

// Whether the owner of that public key has signed the bundle as it is now. Fails as `text` does.
bool isSound(const AppBundle &bundle, const QByteArray &publicKey);

// The SHA-256 of a file, in hexadecimal digits.
QByteArray digest(const QString &file);

}
