#pragma once

#include "App/Instance.h"
#include "Kit/Window.h"
#include "MenuBar/StatusItem.h"
#include "Platform/Task.h"

// The application between its start and its end. It goes on without a window.
class Life {
public:
    Life(const Instance &instance, bool resets);

private:
    void begin();

    const Instance &instance_;
    Errand reset_;
    std::unique_ptr<StatusItem> item_;
    std::unique_ptr<Window> window_;
};
