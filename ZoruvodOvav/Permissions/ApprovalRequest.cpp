#include "Permissions/ApprovalRequest.h"

#include "Platform/Wording.h"

#include <QUrl>

QString ApprovalRequest::plainly(const QString &tool, const QString &subject, const QString &question)
{
    const QString name = subject.section('/', -1, -1, QString::SectionSkipEmpty);
    if (tool == "Terminal")
        return "Run a command on this " MACHINE "?";
    if (tool == "Read" && question == "Read this file?")
        return "Read the file “" + name + "”?";
    if (tool == "Edit")
        return "Change the file “" + name + "”?";
    if (tool == "WebFetch") {
        const QString host = QUrl(subject, QUrl::StrictMode).host(QUrl::FullyEncoded); // other letters may look alike
        return "Read a web page from " + (host.isEmpty() ? "the web" : host) + "?";
    }
    return question;
}

QStringList SessionRules::rules() const
{
    const std::lock_guard lock(mutex_);
    return rules_;
}

void SessionRules::add(const QStringList &rules)
{
    const std::lock_guard lock(mutex_);
    for (const QString &rule : rules)
        if (!rules_.contains(rule))
            rules_.append(rule);
}
