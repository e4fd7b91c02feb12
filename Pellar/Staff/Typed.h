#pragma once

#include <QStringList>

// What people type into the forms of the staff.
namespace Typed {

// A one-line value: its lines are joined by single spaces.
QString line(const QString &text);

// A handle while it is being typed.
QString handle(const QString &text);

// A handle for a name that isn't among the taken ones: "ann-lee", "ann-lee-2". `otherwise` is for a name without letters.
QString freeHandle(const QString &name, const QStringList &taken, const QString &otherwise);

}
