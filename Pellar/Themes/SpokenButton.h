#pragma once

#include <QAccessible>

// What a screen reader is told of a button. The toolkit takes every one for a plain button, whatever role a view gives it, and doesn't
// say that one is off.
namespace SpokenButton {

// For buttons that have a `spokenRole`; nothing for all else.
QAccessibleInterface *make(const QString &className, QObject *object);

}
