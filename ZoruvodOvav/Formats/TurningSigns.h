#pragma once

#include <QString>

// Signs that turn the order of letters. With them a text can read as another command or file than the one that it means.
namespace TurningSigns {

// The text with their names in their place.
QString named(QString text);

}
