#include "Providers/Media/SoundRequest.h"

#include "Platform/Text.h"

qsizetype SpeechRequest::words() const
{
    qsizetype count = 0;
    for (const Line &line : lines)
        count += Text::words(line.text).size();
    return count;
}
