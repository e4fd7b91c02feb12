#pragma once

#include <QHash>
#include <QList>
#include <QString>
#include <mutex>
#include <optional>

struct ToolOutput;

// One kept version of a file that a tool wrote.
struct KeptVersion {
    QString file;
    QString copy;

    // A tool's summary with the versions marked behind it, and back.
    static QString marked(const QString &summary, const QList<KeptVersion> &versions);
    static std::pair<QString, QList<KeptVersion>> parse(const QString &summary);
    bool operator==(const KeptVersion &) const = default;
};

// Keeps a copy of every document, picture, sound and film that a session's tools write, as it stands after the call.
class FileVersions {
public:
    explicit FileVersions(QString folder) : folder_(std::move(folder)) { }
    static QString folder(const QString &session, const QString &store);
    static bool keeps(const QString &path);

    const QString &folder() const { return folder_; }
    QList<KeptVersion> kept(const QString &label, const QString &input, const ToolOutput &output, const QString &folder);

private:
    struct Last {
        QString copy;
        double modified = 0; // seconds since 1970
        qint64 size = 0;
        bool operator==(const Last &) const = default;
    };

    const QString folder_;
    std::mutex mutex_;
    std::optional<QHash<QString, Last>> files_; // absent until it is first needed
};
