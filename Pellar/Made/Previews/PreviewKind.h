#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// What a file is to somebody who looks at it.
namespace PreviewKind {
Q_NAMESPACE
QML_ELEMENT

enum Value {
    Nothing, // it can't be looked at here
    Picture,
    Drawing, // SVG
    Page, // of the web
    Paper, // PDF
    Office, // is shown as paper
    Text,
    Film,
    Sound
};
Q_ENUM_NS(Value)

Value of(const QString &file);

}
