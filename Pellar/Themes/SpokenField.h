#pragma once

#include <QAccessible>

// What a screen reader is told of texts that can be filled in. For a line, the toolkit's own answer has no stretches of text in it,
// without which readers don't say what is filled in.
namespace SpokenField {

QAccessibleInterface *make(const QString &className, QObject *object);

}
