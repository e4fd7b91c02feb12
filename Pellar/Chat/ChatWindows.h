#pragma once

#include "Chat/ChatLibrary.h"
#include "Chat/Conversation.h"
#include "Kit/Window.h"

// The windows that show one chat each. Closing one ends its chat, but not before its agent is through: until then the window can come
// again.
class ChatWindows : public QObject {
    Q_OBJECT

public:
    // Those of the program.
    static ChatWindows &shared();

    ChatLibrary &library() { return library_; } // the saved chats, which change with the windows

    // A new chat with the Chief of Staff, or with the chosen model where there is none. It begins with this message.
    void start(const QString &text, const QStringList &files);
    // A new chat with an agent, in which nothing is said yet. The agent knows the brief; the files go with the first message.
    void start(const Agent &agent, const QString &title, const std::optional<Brief> &brief, const QStringList &files = {});
    // A saved chat; one that is in a window already isn't opened again.
    void open(const SessionInfo &chat);

    // These say whether a window holds the chat.
    bool comeForward(const QString &session) { return come(find(session)); }
    bool comeForward(const Conversation *chat) { return come(find(chat)); }

    // Closes the window that holds the chat and hands the chat over as it is, with all that goes on in it. Nothing when no window
    // holds it.
    std::unique_ptr<Conversation> release(const Conversation *chat);

    void rename(const SessionInfo &chat, const QString &name, const ChatLibrary::Done &done);
    // Wherever it is open, it closes first.
    void remove(const SessionInfo &chat, const ChatLibrary::Done &done);

private:
    struct Open {
        Window *window;
        Conversation *chat; // belongs to the window
        QString subtitle;
    };
    void show(std::unique_ptr<Conversation> chat, const QString &title, const QString &subtitle);
    void end(const Conversation *chat);
    const Open *find(const Conversation *chat) const;
    const Open *find(const QString &session) const;
    static bool come(const Open *open);

    ChatLibrary library_;
    QList<Open> open_;
    int step_ = 0; // how far from the middle of the screen the last one was put
};
