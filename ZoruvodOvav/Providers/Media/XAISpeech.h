#pragma once

#include <QString>

// Has recordings listened to by xAI's model.
namespace XAISpeech {

// The words that are spoken in a file of sound or film, of 60 million bytes at most; an empty text when there are none. Blocks. Throws a
// `Failure` with one sentence, or `Cancelled`.
QString transcribe(const QString &file, const QString &apiKey);

}
