/*
 * Finds the transcript kept beside a recording and measures how much of a scripted line it
 * contains, whatever the order of the words.
 */
#include "Creations/Kinds/Shared/HeardWords.h"

#include "Formats/Words.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

#include <QDateTime>
#include <QFileInfo>
#include <QRegularExpression>

std::optional<QString> HeardWords::in(const QString &file)
{
    // Only the last ending is replaced: "scene.2.mp3" has its transcript in "scene.2.heard.txt".
    const QFileInfo recording(file), kept(recording.path() + '/' + recording.completeBaseName() + ".heard.txt");
    if (!kept.exists() || kept.lastModified() < recording.lastModified())
        return {};
    return Files::textIfReadable(kept.filePath());
}

static QStringList wordsOf(const QString &text)
{
    static const QRegularExpression others("[^\\p{L}\\p{M}\\p{N}']+");
    QStringList words;
    // Curly apostrophes become straight ones, so "don’t" and "don't" match as one word.
    for (const QString &word : Words::written(text.toLower().replace("’", "'")))
        words += word.split(others, Qt::SkipEmptyParts);
    return words;
}

double HeardWords::share(const QString &line, const QString &heard)
{
    const QStringList words = wordsOf(line);
    QStringList left = wordsOf(heard);
    qsizetype found = 0;
    for (const QString &word : words)
        found += left.removeOne(word);
    return words.isEmpty() ? 1 : double(found) / words.size();
}

QString HeardWords::quoted(const QString &heard)
{
    const QString words = heard.trimmed();
    return words.isEmpty() ? "no one is heard speaking" : "“" + Text::first(words, 300) + "”";
}
