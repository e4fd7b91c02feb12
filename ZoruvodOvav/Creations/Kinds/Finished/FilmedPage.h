#pragma once

#include "Platform/JsonName.h"
#include "Records/Creation.h"

namespace FilmedPage {

// Films the animated page of a folder, as long and as large as its storyboard says. The film takes the place of an old one when it is
// whole. The page is shown to browsers as the creation's, and goes on being. Fails with a sentence.
void record(const QString &folder, const Json &storyboard, const QString &film, const Creation &creation);

}
