#include "Tools/FileMakers.h"

#include <QFileInfo>
#include <QSet>

bool FileMakers::makesMedia(const QString &tool)
{
    static const QSet<QString> makers{"Image", "Video", "Music", "Speech"};
    return makers.contains(tool);
}

bool FileMakers::writes(const QString &tool)
{
    return tool == "Write" || tool == "Edit";
}

bool FileMakers::isDocument(const QString &path)
{
    static const QSet<QString> endings{"md", "markdown", "txt", "rtf", "rtfd", "pdf", "doc", "docx", "pages", "odt", "tex", "ppt", "pptx",
        "key", "csv", "tsv", "xls", "xlsx", "numbers"};
    return endings.contains(QFileInfo(path).suffix().toLower());
}
