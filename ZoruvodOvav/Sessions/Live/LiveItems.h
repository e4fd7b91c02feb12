#pragma once

#include "Platform/Rows.h"
#include "Providers/Provider.h"
#include "Tools/AgentEvent.h"

#include <QDateTime>

// One thing that a running chat shows.
struct LiveItem {
    struct Prompt {
        QStringList attachments; // the paths of the files that came with it
        bool operator==(const Prompt &) const = default;
    };
    struct Tool {
        QString name;
        QString input;
        std::optional<QString> summary; // absent, like the next, while the call is open
        std::optional<bool> succeeded;
        bool isOpen() const { return !summary && !succeeded; }
        bool operator==(const Tool &) const = default;
    };
    struct Reply {
        bool operator==(const Reply &) const = default;
    };
    struct Thinking {
        bool operator==(const Thinking &) const = default;
    };
    struct Notice {
        bool operator==(const Notice &) const = default;
    };
    struct Summary { // of what was said earlier, in its place
        bool operator==(const Summary &) const = default;
    };
    using Kind = std::variant<Prompt, Tool, Reply, Thinking, Notice, Summary>;

    int id = 0; // the list gives it
    Kind kind{};
    QString text{}; // for a tool call, its output
    QStringList by{}; // the asked agents and drones through whom it came, the outermost first
    QString speaker{}; // the handle of whoever speaks, in a chat with several agents
    double waited = 0; // seconds that a call waited for the user's answer
    QDateTime at{}; // invalid when nobody knows

    template <class Type>
    const Type *as() const
    {
        return std::get_if<Type>(&kind);
    }
    bool operator==(const LiveItem &) const = default;
};

// What a running chat shows. The events of its turns become items here; a text that streams in makes its one item grow.
class LiveItems : public Rows<LiveItem, &LiveItem::id> {
public:
    // What a session has kept of its conversation.
    static QList<LiveItem> of(const QList<TranscriptEntry> &transcript);

    void add(LiveItem item);
    // Puts others in the place of the first items. What says the same as before stays, so that views keep their place, and so does what
    // a summary at their beginning stands for.
    void replaceFirst(qsizetype count, QList<LiveItem> items);
    // Begins with what another list shows of the same chat.
    void carryOn(const LiveItems &other);

    // Gives the new status line when the event holds one. Only while its turn runs does a text grow.
    std::optional<QString> show(const AgentEvent &event, const QStringList &by, const QString &speaker, bool isRunning);
    // Closes what no result will come for any more.
    void stopTools(qsizetype from);

private:
    struct Change;
    struct Begun { // where the list ended when a model began its answer
        int last = -1;
        qsizetype length = 0; // of that item's text
    };

    int nextID_ = 0;
    QHash<std::pair<QStringList, QString>, Begun> begun_; // by whom it came, and who speaks
};
