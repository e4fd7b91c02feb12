#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// The destinations of the home area, in the order in which the sidebar lists them.
namespace WorkspacePlace {
Q_NAMESPACE
QML_ELEMENT

enum Value {
    Home,
    QuickStart,
    Marketplace,
    HireExpert,
    JoinExpert,
    Recent, // from here on, each shows a shelf of made things
    ImagesVideos,
    Documents,
    WebProjects,
    Research,
    MusicAudio,
    Films,
    Books,
    Miscellaneous
};
Q_ENUM_NS(Value)

}

// What places are called, for views.
class WorkspacePlaces : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static QString title(WorkspacePlace::Value place);
    Q_INVOKABLE static QString symbol(WorkspacePlace::Value place);
    // The place of the shelf among all shelves; -1 for a place without one.
    Q_INVOKABLE static int shelf(WorkspacePlace::Value place)
    {
        return place < WorkspacePlace::Recent ? -1 : place - WorkspacePlace::Recent;
    }
};
