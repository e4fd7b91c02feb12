/*
 * Counts the words of a speech request over all its lines, and strips tags from text that is
 * spoken.
 */
#include "Providers/Media/SoundRequest.h"

#include "Formats/Words.h"
#include "Platform/Text.h"

#include <QRegularExpression>

qsizetype SpeechRequest::words() const
{
    qsizetype count = 0;
    for (const Line &line : lines)
        count += Words::written(line.text).size();
    return count;
}

QString SpeechRequest::spoken(const QString &text)
{
    // A tag becomes a space, so "one<x>two" stays two words; "<>" and tags of over 40 characters
    // are kept.
    static const QRegularExpression tag("<[^<>]{1,40}>");
    return Text::words(QString(text).replace(tag, " ")).join(' ');
}
