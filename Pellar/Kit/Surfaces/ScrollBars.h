#pragma once

#include "Platform/Observed.h"
#include "Themes/DesktopSetting.h"

#include <QQmlEngine>

// How the user wants scroll bars to be.
class ScrollBars : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    OBSERVED(bool, stay) // on screen, also when nothing moves

public:
    static ScrollBars *create(QQmlEngine *, QJSEngine *) { return new ScrollBars(QDBusConnection::sessionBus()); }
    explicit ScrollBars(QDBusConnection bus)
    {
        auto *overlay = new DesktopSetting(bus, "overlay-scrolling", this);
        connect(overlay, &DesktopSetting::told, this, [this](bool isOn) { set_stay(!isOn); });
    }
};
