#pragma once

#include <QScreen>
#include <QWindow>

// What an X server and its window manager tell and do beyond what the toolkit asks of them. On other display systems there is none of it.
namespace X11 {

bool isThere();
// Whether a window can be seen through.
bool hasCompositor();
// What the desktop's bars leave of a screen.
QRect room(const QScreen &screen);
// No taskbar shows the window when it comes the next time.
void keepOffLists(const QWindow &window);
// Although the user clicked in another program's window. Window managers turn down what the toolkit asks for then.
void giveKeyboard(const QWindow &window);
// From another virtual desktop to the one on which the user is. Window managers don't do so for what the toolkit asks.
void bringHere(const QWindow &window);
// What was copied here outlives the program, if the desktop keeps such things. A secret doesn't.
void handOverClipboard();

}
