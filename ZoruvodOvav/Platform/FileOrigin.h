#pragma once

#include <QString>

// The address that a file was downloaded from. Browsers write it down with the file.
namespace FileOrigin {

QString of(const QString &path); // empty when there is none
void copy(const QString &from, const QString &to);

}
