#pragma once

#include "Chat/Conversation.h"
#include "Home/CapabilityRequest.h"
#include "Platform/Rows.h"
#include "Research/Researches.h"

// A row in the list of research: the form for new research, a run that has just begun, or one that has a folder.
struct ResearchItem {
    Q_GADGET
    FIELD(QString, id) // of the run; empty for the form
    FIELD(QString, heading) // above the first of its group, or empty
    FIELD(QString, title)
    FIELD(QString, detail)
    FIELD(QString, note) // may be empty
public:
    bool operator==(const ResearchItem &) const = default;
};

// The research of one workspace: it is begun here, followed, and found again. It holds the chats in which that is done, whether or not a
// window shows them.
class ResearchDesk : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(QAbstractItemModel *items READ items CONSTANT) // of ResearchItem
    Q_PROPERTY(CapabilityRequest *wanted READ wanted CONSTANT) // what is filled in for new research
    OBSERVED(bool, isRead)
    OBSERVED(QString, chosen) // the ID of an item
    // Of what is chosen:
    OBSERVED(QString, title)
    OPTIONAL_OBSERVED(ListedResearch, research) // one that has a folder
    Q_PROPERTY(QAbstractItemModel *steps READ steps CONSTANT) // of ResearchStep
    OBSERVED(int, stepsDone)
    Q_PROPERTY(Conversation *chat READ chat NOTIFY chatChanged) // null without one
    OBSERVED(bool, isChatGone) // it was looked for, and is neither open nor saved
    OBSERVED(bool, isAtWork)
    OBSERVED(bool, isAsking) // the user
    OBSERVED(bool, isProgressShown) // the steps: the form and the runs each keep whether they are

public:
    explicit ResearchDesk(const Workspace &workspace);

    Rows<ResearchItem, &ResearchItem::id> *items() { return &items_; }
    CapabilityRequest *wanted() { return &wanted_; }
    Rows<ResearchStep, &ResearchStep::id> *steps() { return &steps_; }
    Conversation *chat() const { return chat_; }
    Q_SIGNAL void chatChanged();
    const QList<ListedResearch> &researches() const { return found_.researches; }
    Q_SIGNAL void wasRead();

    Q_INVOKABLE void toggleProgress();
    Q_INVOKABLE void choose(const QString &id);
    // Chooses the run that is done in this chat; false when there is none.
    bool reveal(const Conversation *chat);
    // Begins what is filled in, with whom new work begins.
    Q_INVOKABLE void begin();
    // Views call it again and again while they are seen.
    Q_INVOKABLE void refresh();

private:
    // One that has no folder yet, or whose folder wasn't read.
    struct Begun {
        QString id;
        QString subject;
    };
    void take(const Researches::Found &found);
    void settle();
    void showItems();
    void findChat();
    Conversation *inTurn(const ListedResearch &research) const;
    Conversation *open(const ResearchChat &found);
    void hold(const QString &id, Conversation *chat);
    void letGo(const Conversation *chat);
    void setChat(Conversation *chat);
    void heed();

    const Workspace workspace_;
    CapabilityRequest wanted_;
    Researches::Found found_;
    QList<Begun> begun_;
    QMap<QString, Conversation *> chats_; // by the run's ID; those that others opened belong to them
    Conversation *chat_ = nullptr;
    std::weak_ptr<LiveSession> ending_; // of a chat that was closed in the middle of its work, perhaps to be deleted after that
    bool showsStepsOfForm_ = false;
    bool showsStepsOfRuns_ = true;
    Rows<ResearchItem, &ResearchItem::id> items_;
    Rows<ResearchStep, &ResearchStep::id> steps_;
    // Looking again waits for the one before, however long that takes.
    bool isReading_ = false;
    Errand reading_;
    QString sought_; // the run whose chat is looked for, or empty
    Errand seeking_;
};
