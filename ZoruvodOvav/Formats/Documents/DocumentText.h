#pragma once

#include <QMap>
#include <QString>

// Documents of other programs, whose bytes aren't their text.
namespace DocumentText {

// What each kind is called, by its file ending in small letters.
const QMap<QString, QString> &kinds();

}
