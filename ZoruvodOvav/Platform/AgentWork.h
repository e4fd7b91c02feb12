#pragma once

#include <QString>
#include <functional>

// Which files agents made themselves. They are signed, and a signature holds for the file as it was left: whoever changes or replaces it
// by hand makes it theirs. Where the disk takes no signatures, everything counts as the user's.
namespace AgentWork {

bool isSigned(const QString &path);
void sign(const QString &path);
void signAll(const QString &folder); // with all below it

// Lets an agent write the file, and signs it unless it holds what others wrote: one that is new or was signed.
void write(const QString &path, const std::function<void()> &write);

}
