#pragma once

#include <QString>

// Where a file that others wrote comes from.
namespace FileOrigin {

// The address that it was downloaded from, as some browsers write it down with the file; empty when there is none.
QString of(const QString &path);

// The same, or for what lies among the downloads its own place: hardly any browser leaves an address. Empty when it is the user's own, as
// far as can be told.
QString ofOthers(const QString &path);
inline bool isOthers(const QString &path)
{
    return !ofOthers(path).isEmpty();
}

// Writes it down with what is made of such a file.
void note(const QString &origin, const QString &path);
void copy(const QString &from, const QString &to);

}
