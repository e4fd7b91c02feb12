#pragma once

#include "Records/Creation.h"
#include "Records/StageCheck.h"
#include "Web/PagePicture.h"

// Games for the browser: pages that make a game with the kit that their blueprint gives them.
namespace Game {

// The check of stages: plays the game in a folder for ten seconds of its own time.
QStringList plays(const StageCheck &check, const Creation &creation);

// What one play showed to be wrong, a sentence each.
QStringList problems(const PagePicture::Result &play);

}
