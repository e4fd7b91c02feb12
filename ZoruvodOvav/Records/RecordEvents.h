#pragma once

#include <functional>

struct Agent;
struct Project;

// What else happens when agents and projects come and go: the hooks of the session that makes or deletes them, which a floor above
// fills in. Each is waited for. Without a session nothing else happens.
struct RecordEvents {
    std::function<void(const Agent &)> agentMade = [](const Agent &) {};
    std::function<void(const Agent &)> agentGoes = [](const Agent &) {}; // its folder is still there
    std::function<void(const Project &)> projectMade = [](const Project &) {};
    std::function<void(const Project &)> projectGoes = [](const Project &) {};
};
