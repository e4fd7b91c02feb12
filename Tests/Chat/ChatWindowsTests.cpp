#include "Chat/ChatWindows.h"
#include "Chat/Chats.h"
#include "Wait.h"

#include <QQuickItem>

class ChatWindowsTest : public Chats {
protected:
    // The one window that is open.
    static Window *shown()
    {
        QList<Window *> shown;
        for (QWindow *window : QGuiApplication::topLevelWindows())
            if (auto *chat = qobject_cast<Window *>(window); chat && chat->isVisible())
                shown.append(chat);
        return shown.size() == 1 ? shown.first() : nullptr;
    }
    static Conversation *chatIn(const Window *window) { return window->rootObject()->property("chat").value<Conversation *>(); }

    // What `work` reports when it is done.
    QString outcome(const std::function<void(const ChatLibrary::Done &)> &work)
    {
        std::optional<QString> outcome;
        within([&] { work([&](const QString &trouble) { outcome = trouble; }); });
        EXPECT_TRUE(eventually([&] { return outcome.has_value(); }));
        return outcome.value_or("no end");
    }

    ChatWindows windows;
};

TEST_F(ChatWindowsTest, ShowEachChatOnceAndHandItOverAsItIs)
{
    within([&] { windows.start(ada, "Launch", Brief{.text = "We open in May."}); });
    const QPointer<Window> window = shown();
    ASSERT_TRUE(window);
    EXPECT_EQ(window->title(), "Launch - Ada");
    Conversation *chat = chatIn(window);
    for (const char letter : {'H', 'i'})
        QTest::keyClick(window.get(), letter);
    QTest::keyClick(window.get(), Qt::Key_Return);
    EXPECT_TRUE(chat->isBusy());
    ASSERT_TRUE(rests(*chat));

    const SessionInfo saved = *within([&] { return SessionStore().info(chat->live()->id()); });
    within([&] { windows.open(saved); });
    EXPECT_EQ(shown(), window);
    EXPECT_EQ(outcome([&](const auto &done) { windows.rename(saved, " Menu ", done); }), "");
    EXPECT_EQ(window->title(), "Menu - Ada");
    EXPECT_EQ(chat->name(), "Menu");
    EXPECT_EQ(within([&] { return SessionStore().info(saved.id); })->title, "Menu");

    chat->send("slow");
    const std::unique_ptr<Conversation> released = windows.release(chat);
    EXPECT_EQ(released.get(), chat);
    EXPECT_TRUE(eventually([&] { return !window; }));
    EXPECT_TRUE(released->isBusy());
    EXPECT_FALSE(windows.comeForward(saved.id) || windows.comeForward(chat) || windows.release(chat));
    released->close();
    EXPECT_TRUE(rests(*released));
}

TEST_F(ChatWindowsTest, DeleteAChatForGoodWhileItsAgentWorks)
{
    const auto before = chat();
    before->send("Hello");
    ASSERT_TRUE(rests(*before));
    const SessionInfo saved = *within([&] { return SessionStore().info(before->live()->id()); });
    within([&] { windows.open(saved); });
    Window *window = shown();
    ASSERT_TRUE(window);
    const auto tab = this->chat(SavedChat{.info = saved, .store = within([] { return SessionStore(); })}); // of the main window
    bool isTabClosed = false;
    QObject::connect(tab.get(), &Conversation::closed, [&] { isTabClosed = true; });
    Conversation *chat = chatIn(window);
    ASSERT_TRUE(rests(*chat));
    const std::shared_ptr<LiveSession> live = chat->live();
    chat->send("slow");
    ASSERT_TRUE(eventually([&] { return live->items().rows().size() == 4; }));
    chat->draft()->setText("half written");
    EXPECT_EQ(outcome([&](const auto &done) { windows.remove(saved, done); }), "");
    EXPECT_EQ(Drafts::shared().of("session/" + saved.id, place)->text(), "");
    EXPECT_FALSE(live->isRunning());
    EXPECT_FALSE(shown());
    EXPECT_TRUE(isTabClosed);
    EXPECT_TRUE(within([] { return SessionStore().list(); }).isEmpty());
}

TEST_F(ChatWindowsTest, LetAnAgentFinishWhenItsWindowIsClosed)
{
    within([&] { windows.start(ada, "Launch", {}); });
    const QPointer<Window> window = shown();
    ASSERT_TRUE(window);
    const QPointer<Conversation> chat = chatIn(window);
    chat->send("slow");
    ASSERT_TRUE(eventually([&] { return lines(*chat).size() == 2; }));
    window->close();
    waitInVain();
    ASSERT_TRUE(chat && chat->isAtWork());
    EXPECT_TRUE(windows.comeForward(chat) && window->isVisible()); // by the list of active chats
    window->close();
    EXPECT_TRUE(eventually([&] { return !window; }));
    const QList<SessionInfo> saved = within([] { return SessionStore().list(); });
    ASSERT_EQ(saved.size(), 1);
    EXPECT_FALSE(within([&] { return SessionStore().info(saved[0].id); })->title.isEmpty());
    EXPECT_EQ(Sessions::shown(*reopen(saved[0].id)).size(), 2); // its answer is there
}
