#pragma once

#include <QDateTime>

// What is made of files for a moment's use: copies for other programs, and pictures for previews.
namespace PassingFiles {

// The file as other programs get it: under its own name. A copy that one of them has written into stays with it, and there is a new one.
QString lent(const QString &content, const QString &name);

// Deletes what nobody has used for a month, but no copy that another program has written into: nobody else has that.
void clear(const QDateTime &now);

}
