#pragma once

#include <QString>

// What a file says of itself: its kind, size, dates, where it comes from, title, authors, pages, a picture's or a film's size and length.
namespace FileFacts {

// One fact a line, after the path. A film is measured by another program, so this takes its time.
QString told(const QString &path);

// "application/pdf" and what it is a kind of, read from the name alone.
bool isKind(const QString &path, const QString &kind);
const QStringList &kinds(); // "app", "audio" …

}
