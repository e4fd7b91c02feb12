#pragma once

#include "Window/WorkspaceState.h"

// Opens the places that pages and other windows ask for. What can't be found is passed over.
class Navigation : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceState *state MEMBER state_ REQUIRED)
    Q_PROPERTY(QStringList listings READ listings CONSTANT)

public:
    // For a page of the window itself: what is open over it stays.
    Q_INVOKABLE void answer(const Summon &wanted);
    // What another window has asked for, if anything has been. Sheets and panel make room for it. It waits until the workspace is read.
    Q_INVOKABLE void answerSummons();
    // A new chat with the Chief of Staff, in the workspace where it was asked for.
    Q_INVOKABLE void startWork(const QString &text, const QStringList &files, const Workspace &workspace);
    // Where all of a kind are listed: what the figures in the panel of the Chief of Staff lead to.
    static QStringList listings();
    Q_INVOKABLE void list(const QString &kind);

private:
    void request(const Summon &wanted);
    void openChat(const InboxPlace &place, const QString &title);
    void openConversation(Conversation *chat);
    void openSession(const QString &id);
    void openSession(const SessionInfo &chat);
    void showStaff(const PersonnelChoice &who);
    void showProject(const QString &handle);

    WorkspaceState *state_ = nullptr;
    Errand finding_; // the latest saved chat that was asked for
};
