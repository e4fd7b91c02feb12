#pragma once

#include <QStringList>

// Git takes the files that it ignores for expendable. When it goes to a state that still held one, as an earlier one of this folder or one
// from another computer, it writes over what is there; when it leaves that state, it takes the file away.
namespace Git {

// Whether somebody has changed one since the last time, or git has done something. Starts no program.
bool areSparesOld(const QString &folder);

// Keeps the ignored files as they are now, and puts back those that git has written over or taken away since the last time. What the user
// did with them holds. Words that git may have taken and that have no place any more go to the Trash: `trashed` gets their names. A file
// that the snapshots hold by now has to wait until it `isTakenOut`, or until git has left this state. Who only looks doesn't wait for
// others that are at work with git.
void spareIgnored(const QString &folder, bool isTakenOut, QStringList &trashed);

// Where the files lie that are kept.
QStringList foldersOfSpares(const QString &folder);

}
