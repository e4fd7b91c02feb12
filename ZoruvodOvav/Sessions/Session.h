#pragma once

#include "Providers/Provider.h"
#include "Sessions/MainChat.h"
#include "Sessions/SessionStore.h"

// What came of a turn.
struct TurnResult {
    ProviderReply reply{}; // the last one; with any status but 200 to 299 the turn was undone
    Usage usage{}; // of the whole turn
    double cost = 0; // dollars
    QList<Source> sources{};
    qint64 contextTokens = 0;
    qint64 contextWindow = 0;
    std::chrono::nanoseconds duration{};

    double contextFraction() const { return double(contextTokens) / double(std::max<qint64>(contextWindow, 1)); }
};

// One conversation of one agent with one model: it takes the user's prompts, runs the tools that the model calls, and is saved after
// each turn. Several sessions can stand on one saved chat; each turn begins from what the file holds then, and they take turns.
class Session {
public:
    struct New {
        Agent agent{};
        Model model{};
        QString apiKey{};
        QString folder{}; // where it works; a new session of a project works in the project's
        ToolContext context{}; // what the caller gives its tools; the session adds its own
        std::optional<SessionStore> store{}; // without one nothing is saved or logged
        std::optional<QStringList> chain{}; // the agents that ask each other, this one last; absent: the agent alone
        std::optional<Project> project{};
        QString title{}; // empty: the first turn names it
        std::optional<QString> brief{}; // why the user began it
        std::optional<SavedSession> saved{}; // what it carries on
        std::optional<MainChat> main{};
    };
    // Reads the skills, the hooks, and all that the instructions tell: never on the main thread.
    explicit Session(const New &wanted);

    const QString id;
    const Agent agent;
    const Model model;
    const QString folder;
    const Workspace workspace;

    // These answer at once, also in the middle of a turn.
    QString title() const;
    qint64 contextTokens() const; // after the last turn that succeeded
    const std::optional<Project> &project() const;
    const QList<Connector> &connectors() const;
    const QList<Skill> &availableSkills() const;
    const OutsideContent &outsideContent() const; // what it has read
    bool isMainChat() const;
    QList<TranscriptEntry> transcript() const;

    // These block until the work is done, and end with `Cancelled` when it is stopped. A turn that fails, or is stopped, is undone. A
    // second turn waits for the first. `onEvent` may be called on any thread, several at once.
    TurnResult send(
        const QString &prompt, const QList<Attachment> &attachments, const std::optional<QString> &skill, const OnEvent &onEvent);
    // The reply is the brief from which a session of its own starts. Only a main chat writes one.
    TurnResult brief(const QString &purpose, const OnEvent &onEvent);
    TurnResult brief(const QString &purpose, const QString &request, const OnEvent &onEvent);
    // Puts a summary in the place of the conversation, or of a main chat's older part.
    void compact(const OnEvent &onEvent);

    void rename(const QString &name); // also in the middle of a turn
    void remove(); // its file

    // Takes up what another session of the same chat has saved, unless this one is in the middle of a turn, which did so itself.
    void refresh();
    // Grows whenever that brought something new: whoever shows the transcript shows it anew.
    qint64 revision() const;
};
