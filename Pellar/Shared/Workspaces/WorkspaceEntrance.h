#pragma once

#include <QtQml/qqmlregistration.h>

// How far the main window's entrance has come: what it shows arrives in stages.
namespace WorkspaceEntrance {
Q_NAMESPACE
QML_ELEMENT

enum Stage { Away, Sides, Bars, All };
Q_ENUM_NS(Stage)

}
