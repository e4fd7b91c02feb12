#pragma once

// The system ends programs by signals: when somebody logs out, turns the computer off or stops the program in a terminal.
namespace EndSignals {

// Lets the application object's event loop end in order when one comes.
void quitInOrder();

}
