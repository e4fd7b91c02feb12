#pragma once

#include <QMap>
#include <QString>

// Documents of other programs as plain text.
namespace DocumentText {

// What each kind is called, by its file ending in small letters.
const QMap<QString, QString> &kinds();

}
