#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// What opens below the toolbar, in the order of its controls.
namespace ToolbarPanel {
Q_NAMESPACE
QML_ELEMENT

enum Value { None, Pellar, Activity, Inbox, Models, Finances, Servers, Settings };
Q_ENUM_NS(Value)

}

// What panels are called, for views.
class ToolbarPanels : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static QString title(ToolbarPanel::Value panel)
    {
        static constexpr const char *titles[] = {"", "Pellar", "Activity", "Inbox", "AI Models", "Finances", "Servers", "Settings"};
        return titles[panel];
    }
    Q_INVOKABLE static QString symbol(ToolbarPanel::Value panel)
    {
        static constexpr const char *symbols[] = {
            "", "face.smiling", "person.2.fill", "tray.full", "memorychip.fill", "building.columns", "server.rack", "gearshape.fill"};
        return symbols[panel];
    }
};
