#pragma once

#include <QString>

// Git takes the files that it ignores for expendable. When it goes to a state that still held one, as an earlier one of this folder or one
// from another computer, it writes over what is there; when it leaves that state, it takes the file away.
namespace Git {

// Keeps the ignored files as they are now, and puts back those that git has written over or taken away since the last time. What the user
// did with them holds. Words that may be git's loss and have no place any more go to the Trash.
void spareIgnored(const QString &folder);

// Whether somebody has changed one since. Takes no time.
bool areSparesOld(const QString &folder);

// The same for those alone that have been kept before. Leaves what is in the snapshots by now, and does nothing while git is at work.
void putBackIgnored(const QString &folder);

}
