#pragma once

#include "Records/Creation.h"

// What the steps of a creation's stages put together, told apart from what people and agents change there themselves.
namespace BuiltFiles {

// What files and folders of the creation hold now: a fingerprint for each file, by its path.
using Contents = QMap<QString, QByteArray>;
Contents contents(const QStringList &paths, const Creation &creation);

// Those that somebody has changed since steps made them.
QStringList changedByHand(const Contents &now, const Creation &creation);

// Steps have made what is different now.
void note(const Contents &before, const Contents &now, const Creation &creation);

}
