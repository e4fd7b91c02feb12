#pragma once

#include <QMap>
#include <optional>
#include <sys/types.h>

// Programs with windows on the user's display: the user may be writing in them.
namespace OnScreen {

// Kills all programs of a session but these and what they have started. Gives whether the session's first program was killed; nothing, and
// nothing is done, when the session has none of them.
std::optional<bool> leaveAlone(pid_t session);

// The programs of a session with those that started them.
QMap<pid_t, pid_t> programsOf(pid_t session);

}
