#include "Platform/Programs/Opening.h"

#include <QFileInfo>
#include <QMimeDatabase>

bool Opening::runs(const QString &file)
{
    static const QStringList types{"application/x-executable", "application/x-sharedlib", "application/x-desktop",
        "application/java-archive", "application/x-java-archive", "application/x-java-jnlp-file", "application/x-ms-dos-executable",
        "application/x-msdownload", "application/vnd.microsoft.portable-executable", "application/x-msi", "application/x-ms-shortcut",
        "application/vnd.appimage", "application/x-iso9660-appimage"};
    static const QStringList endings{"exe", "msi", "bat", "cmd", "com", "scr", "lnk", "jar", "jnlp", "desktop", "appimage", "run"};
    const QFileInfo facts(file);
    if (facts.isDir())
        return false;
    if (facts.isExecutable() || endings.contains(facts.suffix().toLower()))
        return true;
    const QMimeDatabase database;
    for (const auto match : {QMimeDatabase::MatchExtension, QMimeDatabase::MatchContent}) {
        const QMimeType type = database.mimeTypeForFile(file, match);
        if (type.inherits("application/json")) // which the system takes for a kind of script
            continue;
        for (const QString &each : types)
            if (type.inherits(each))
                return true;
    }
    return false;
}
