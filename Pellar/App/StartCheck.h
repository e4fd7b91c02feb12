#pragma once

// Whether the program can run on this computer, which may lack a package that it needs. Asked before an update takes its place.
namespace StartCheck {

// In place of all else that the program does: reads the main window's views, without a screen and without touching any data. Returns the
// exit status.
int run(int count, char **words);

}
