#pragma once

#include <QString>
#include <optional>

// Whether recordings and clips say what their script says.
namespace HeardWords {

// What a listening model heard in a file, as it is kept beside it. Nothing when the file was made anew since.
std::optional<QString> in(const QString &file);

// How much of a line was heard, from 0 to 1. Each word that was heard counts once.
double share(const QString &line, const QString &heard);

// Behind a sentence: the words in quotation marks.
QString quoted(const QString &heard);

}
