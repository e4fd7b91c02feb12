#pragma once

#include "Providers/Provider.h"
#include "Sessions/Saved/HeldChat.h"
#include "Sessions/Saved/MainChat.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionStore.h"

class TurnJournal;

// A session's conversation with its model, and all that is saved of the session.
class HeldSession {
public:
    // What changes from turn to turn.
    struct State {
        SavedSession saved{}; // but for what the conversation and the session's context hold. Its stamp is absent before the first save
        QString apiKey{};
        std::shared_ptr<ProviderConversation> conversation{};
        qsizetype told = 0; // the reports that the conversation holds and the file doesn't yet
        bool keepsOldFile = false; // what it holds couldn't be taken over whole
        std::shared_ptr<const SavedSession> unsaved{}; // the whole, when the file couldn't take the last turn, as on a full disk
        QString unfinished{}; // what the chat has for an answer when the last turn didn't end well
    };
    // What the session itself knows.
    struct Context {
        std::function<QString()> instructions; // for the model, written anew
        std::function<void(SavedSession &)> describe; // adds all that is saved of the context
        std::function<void(const SavedSession &)> takeUp; // what another session of the same chat has saved of its own; must not wait
    };
    struct New {
        QString id{};
        Model model{};
        QString apiKey{};
        std::optional<SessionStore> store{}; // without one nothing is saved or logged
        std::optional<MainChat> main{};
        Context context{};
    };
    // One that isn't saved yet begins, another carries on, before anything else is asked of it.
    explicit HeldSession(const New &wanted);
    void begin(const QString &instructions);
    void carryOn(const SavedSession &saved, const QString &instructions);
    // Whether made-up replies gave way to a real model: here, or in another window, while this session still has the placeholder.
    bool endsMadeUp(const SavedSession &saved) const;

    const QString id;
    const Model model;
    const std::optional<SessionStore> store;
    const std::optional<MainChat> main;

    // These answer at once, also in the middle of a turn.
    bool isMainChat() const { return main.has_value(); } // or a seat in a group chat
    State state() const { return chat_.known(); }
    qint64 revision() const { return chat_.revision(); }
    bool isOfAnotherAccount() const; // with the hosted model
    qint64 contextTokens(const ProviderReply &reply) const; // the chat's size with its last reply
    bool isGone() const { return chat_.place.isGone(); } // its file, or the folder that held it, was deleted

    void abandon() { chat_.abandon(); }
    template <class Change>
    auto change(Change change)
    {
        return chat_.change(change);
    }

    // Runs a turn, or a folding, from what the file holds when those before it have ended.
    template <class Work>
    void inTurn(const Workspace &workspace, const QString &refusal, const OnEvent &tell, Work work)
    {
        chat_.inTurn(store ? store->folder : workspace.folder, workspace, refusal, tell, [&] {
            takeUpNewer(true);
            work();
        });
    }
    void takeUpNewer(bool isTurn);

    // A conversation with the session's model that begins with this history.
    std::shared_ptr<ProviderConversation> converse(const QString &instructions, const QList<Json> &history) const;
    // These put another one in the place of the session's, with the same history.
    void renewKey(const QString &key);
    void renewInstructions();
    void followAccount();

    SavedSession saved() const; // as the file would have it now
    bool save(const OnEvent &onEvent); // whether the file holds the chat now
    void endWhenSaved(const std::shared_ptr<TurnJournal> &journal) const; // of a turn: at once, or when the disk has room for the chat
    void rename(const QString &name); // also in the middle of a turn
    // The transcript has grown from that entry on: the first of them was said then, the others now.
    void noteTimes(qsizetype from, const QDateTime &first);

private:
    State takenOver(const SavedSession &saved, const QString &instructions) const;
    void setTitle(const QString &title);

    const Context context_;
    HeldChat<State> chat_;
};
