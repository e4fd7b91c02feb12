#pragma once

#include "App/Instance.h"
#include "App/RestingCursor.h"
#include "App/TypingOrder.h"
#include "Kit/Window.h"
#include "MenuBar/StatusItem.h"
#include "Platform/Task.h"

// The application between its start and its end. It goes on without a window.
class Life {
public:
    Life(const Instance &instance, bool resets);

private:
    void begin();
    void settle();
    void beginRoutines();
    void beginUpdates();

    const Instance &instance_;
    RestingCursor cursor_;
    TypingOrder typing_;
    Errand reset_, tidying_, clips_;
    std::unique_ptr<Window> window_;
    std::unique_ptr<MainMenu> menu_;
    std::unique_ptr<StatusItem> item_;
};
