#pragma once

#include <QString>
#include <optional>

// The program with all that belongs to it, in one folder.
struct AppBundle {
    static constexpr char name[] = "Pellar.app";

    QString path;

    // The one that a program lies in, or nothing.
    static std::optional<AppBundle> around(const QString &program);

    QString infoPlist() const { return path + "/Contents/Info.plist"; }
    QString executable() const { return path + "/Contents/MacOS/Pellar"; }
    QString helper() const { return path + "/Contents/Helpers/PellarUpdater"; }
    QString signature() const { return path + "/Contents/signature"; }
    QString parentFolder() const { return path.left(path.lastIndexOf('/')); }

    // What it says of itself.
    struct Info {
        std::optional<QString> identifier{};
        std::optional<QString> version{};
        std::optional<QString> buildString{};

        std::optional<qint64> build() const;
    };
    // Fails when that can't be read.
    Info readInfo() const;
};
