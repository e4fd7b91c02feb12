#pragma once

#include "Web/EnginePage.h"

// The process in which all pages live that need no internet. There the browser engine knows this computer alone and looks up no names.
namespace PageProcess {

// Starts it, unless it runs, and gives what makes a page in it, on the main thread. Fails when it can't be started.
std::function<MakeEnginePage> started();

}
