#pragma once

#include <QString>
#include <QVersionNumber>
#include <optional>

// A build that was published, or one that waits to be installed.
struct UpdateManifest {
    QString version{}; // as people see it
    qint64 build = 0;
    QString minimumOS{}; // the oldest glibc that it runs with
    QString url{}; // of its archive
    QString sha256{}; // of its archive
    QString releaseNotes{};
    std::optional<QString> signature{};

    // Fail when it can't be read.
    static UpdateManifest decode(const QByteArray &json);
    static UpdateManifest load(const QString &file);
    void write(const QString &file) const;

    QString displayName() const { return QString("%1 (%2)").arg(version).arg(build); } // "2.3 (230)"
    // Nothing when it's no version of up to three numbers.
    std::optional<QVersionNumber> minimumOSVersion() const;

    bool operator==(const UpdateManifest &) const = default;
};
