#pragma once

#include <QString>

// A text that any program may have written, or the beginning of one: as its byte order mark says, else in the encoding that is named for
// it, else as UTF-8, or where hardly anything is that, as old Windows programs write.
QString decodedText(const QByteArray &bytes, const QByteArray &encoding = {});
