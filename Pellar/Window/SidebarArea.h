#pragma once

#include <QtQml/qqmlregistration.h>

// The areas that the left sidebar leads through, in the order of its tabs.
namespace SidebarArea {
Q_NAMESPACE
QML_ELEMENT

enum Value { Home, Personnel, Projects, Tools };
Q_ENUM_NS(Value)

}
