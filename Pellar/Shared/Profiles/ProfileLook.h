#pragma once

#include "Platform/Text.h"
#include "Themes/Theme.h"

#include <QQmlEngine>

// How agents, people, teams and projects are shown. The picture of each is always the same for the same handle.
class ProfileLook : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static Ramp fill(const QString &handle)
    {
        uint hue = 7;
        for (const char32_t letter : handle.toUcs4())
            hue = (hue * 31 + letter) % 360;
        return {QColor::fromHsvF(hue / 360.0, 0.55, 0.9), QColor::fromHsvF(std::min(hue / 360.0 + 0.05, 1.0), 0.75, 0.55)};
    }
    Q_INVOKABLE static QString initial(const QString &name) { return Text::first(name, 1).toUpper(); }
    // "3 members"
    Q_INVOKABLE static QString members(int count) { return count == 0 ? "No members" : Text::counted(count, "member"); }
};
