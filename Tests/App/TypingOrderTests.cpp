#include "App/TypingOrder.h"
#include "Screen.h"

TEST(TypingOrder, HoldsWhileTheProgramIsBusy)
{
    const TypingOrder order;
    Screen screen(R"(import QtQuick; import Pellar.Kit
        Column { Field { name: "First" } Field { name: "Second" } })");
    screen.press("First");
    const auto compose = [](const char *letter, const char *begun = "") {
        QInputMethodEvent event(begun, {});
        event.setCommitString(letter);
        QCoreApplication::sendEvent(qGuiApp->focusObject(), &event);
    };
    const auto type = [&](int key, const char *letter) { qt_handleKeyEvent(&screen.window, QEvent::KeyPress, key, {}, letter); };
    type(0, "κ");
    compose("ά");
    type(0, "τ");
    type(0, "ω");
    type(Qt::Key_Tab, "\t");
    compose("έ");
    type(0, "α");
    compose("", "ㅎ");
    compose("한");
    EXPECT_EQ(screen.named("First")->property("text"), "κάτω");
    EXPECT_EQ(screen.named("Second")->property("text"), "έα한");
}
