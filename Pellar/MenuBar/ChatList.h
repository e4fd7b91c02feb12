#pragma once

#include "Chat/ChatLibrary.h"
#include "MenuBar/PanelState.h"
#include "Platform/Rows.h"
#include "Platform/Settable.h"

#include <QPointer>

// A saved chat in the panel's list.
struct ListedChat {
    Q_GADGET
    FIELD(QString, id)
    FIELD(SessionInfo, info)
    FIELD(QString, day) // the heading above it; empty when it is the same as for the one before
    FIELD(QString, with)
public:
    bool operator==(const ListedChat &) const = default;
};

// The saved chats of the workspace on screen as the panel lists them: by day, and narrowed by what is looked for in their titles.
class ChatList : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(PanelState *state READ state WRITE setState REQUIRED)
    SETTABLE(QString, wanted)
    SETTABLE(QDateTime, now, QDateTime::currentDateTimeUtc())
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT) // of ListedChat
    Q_PROPERTY(ChatLibrary *library READ library CONSTANT)
    OBSERVED(int, known) // how many chats were read so far, listed or not
    OBSERVED(QString, trouble) // why the last change failed

public:
    ChatList();

    PanelState *state() const { return state_; }
    void setState(PanelState *state);
    Rows<ListedChat, &ListedChat::id> *rows() { return &rows_; }
    ChatLibrary *library() const { return &library_; }

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void open(const SessionInfo &chat);
    Q_INVOKABLE void rename(const SessionInfo &chat, const QString &title);
    Q_INVOKABLE void remove(const SessionInfo &chat);

private:
    void follow();
    void update();
    void readAll();
    ChatLibrary::Done told();

    ChatLibrary &library_;
    QPointer<PanelState> state_;
    std::unique_ptr<QObject> followed_; // while it lives, the models of the shown workspace are listened to
    Rows<ListedChat, &ListedChat::id> rows_;
    QDate day_; // by which they are grouped
    bool isLooking_ = false; // in all chats: those that weren't read yet are
};
