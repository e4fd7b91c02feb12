#pragma once

#include <QStringList>

// Git takes the files that it ignores for expendable. When it goes to a state that still held one, as an earlier one of this folder or one
// from another computer, it writes over what is there; when it leaves that state, it takes the file away.
namespace Git {

// Keeps the ignored files as they are now, to be put back.
void spareIgnored(const QString &folder);

// Whether somebody has changed one since. Takes no time.
bool areSparesOld(const QString &folder);

// Puts back those that git has written over or taken away since: it has what was in their place. What somebody else did with them holds.
void putBackIgnored(const QString &folder);

}
