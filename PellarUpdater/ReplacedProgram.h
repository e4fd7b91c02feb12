#pragma once

// An update may take the program's place at the very moment in which the user starts it.
namespace ReplacedProgram {

// Waits while an update is being installed, and then runs the program that lies at this one's path by now, with the same arguments.
// Returns when this is still the one.
void giveWay(char **words);

}
