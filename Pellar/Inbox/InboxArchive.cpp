#include "Inbox/InboxArchive.h"

#include "Chat/OpenChats.h"
#include "Platform/Gate.h"
#include "Platform/Json.h"
#include "Platform/KeepTrying.h"
#include "Sessions/Groups/ProjectChats.h"
#include "Sessions/Saved/SessionStore.h"
#include "Shared/KeptFile.h"

#include <QFileInfo>

InboxArchive::InboxArchive(const Workspace &workspace) : workspace_(workspace)
{
    refresh();
}

static QDateTime timeOf(const InboxCard &card)
{
    return card.answered.value_or(card.asked);
}

static bool isOld(const InboxCard &card, const QDateTime &now)
{
    return timeOf(card).secsTo(now) >= 7 * 24 * 3600;
}

QList<InboxCard> InboxArchive::recent(const QList<InboxCard> &cards, const QDateTime &now)
{
    QList<InboxCard> recent = cards;
    recent.removeIf([&](const InboxCard &card) { return isOld(card, now); });
    std::ranges::stable_sort(recent, std::greater(), timeOf);
    return recent;
}

static std::optional<QList<InboxCard>> decoded(const Json &json)
{
    if (!json.is_array())
        return {};
    QList<InboxCard> cards;
    for (const Json &each : json) {
        const std::optional<InboxCard> card = InboxCard::read(each);
        if (!card)
            return {};
        cards.append(*card);
    }
    return cards;
}

static SerialGate &gate()
{
    static SerialGate gate;
    return gate;
}

static QList<InboxCard> cardsIn(const QString &path)
{
    return InboxArchive::recent(KeptFile(path).read(decoded).value_or(QList<InboxCard>()), QDateTime::currentDateTimeUtc());
}

// Whether the file holds it now. `cards` are those that it would have then.
static bool add(const InboxCard &decided, const QString &path, QList<InboxCard> &cards)
{
    KeptFile file(path);
    cards = file.read(decoded).value_or(QList<InboxCard>());
    cards.removeIf([&](const InboxCard &card) { return card.id == decided.id; });
    cards.prepend(decided);
    cards = InboxArchive::recent(cards, *decided.answered);
    Json list = Json::array();
    for (const InboxCard &card : cards)
        list.push_back(card.json());
    return file.write(list);
}

static void addLater(const InboxCard &decided, const QString &path)
{
    keepTrying([decided, path] {
        QList<InboxCard> cards;
        return !QFileInfo::exists(path.section('/', 0, -2)) || gate().run([&] { return add(decided, path, cards); });
    });
}

// Whether the chat can still be gone to.
static bool isThere(const InboxPlace &place)
{
    using Kind = InboxPlace::Kind;
    const auto has = [&](const QList<TeamChatInfo> &chats) { return std::ranges::count(chats, place.chat, &TeamChatInfo::id) > 0; };
    switch (place.kind) {
    case Kind::AgentMain:
        return Agents::named(place.whose, Agents::folder()).has_value();
    case Kind::TeamMain:
    case Kind::TeamChat: {
        const std::optional<Team> team = Teams::named(place.whose, Teams::folder());
        return team && (place.kind == Kind::TeamMain || has(TeamChats::list(*team)));
    }
    case Kind::ProjectMain:
    case Kind::ProjectChat: {
        const std::optional<Project> project = Projects::named(place.whose, Projects::folder());
        return project && (place.kind == Kind::ProjectMain || has(ProjectChats::list(*project)));
    }
    case Kind::Session:
        return SessionStore().info(place.whose).has_value();
    case Kind::Nowhere:
        break;
    }
    return false;
}

// Chats are saved when their first turn has ended; until then only `open` has them, by their IDs.
static void noteGone(QList<InboxCard> &cards, const QSet<QString> &open)
{
    QMap<QString, bool> areThere; // by the chats' IDs
    for (InboxCard &card : cards) {
        const QString chat = card.place.chatID();
        if (!areThere.contains(chat))
            areThere[chat] = open.contains(chat) || isThere(card.place);
        card.isGone = !areThere[chat];
    }
}

// Each pass begins from what the file holds by then, whoever wrote it.
void InboxArchive::run(const std::optional<InboxCard> &decided)
{
    struct Passed {
        int number;
        QList<InboxCard> cards;
        std::optional<Files::Stamp> file;
    };
    QSet<QString> open;
    for (const Conversation *chat : OpenChats::shared().in(workspace_.handle))
        open.insert(chat->place().chatID());
    const auto work = [workspace = workspace_, decided, known = known_, shown = cards_.rows(), open] {
        static int passes = 0;
        const QString path = workspace.folder + "/inbox.json";
        Passed passed = gate().run([&] {
            Passed passed{.number = ++passes};
            if (decided && QFileInfo::exists(path.section('/', 0, -2))) { // else the workspace was deleted meanwhile
                if (!add(*decided, path, passed.cards))
                    addLater(*decided, path);
            } else {
                passed.cards = !known || Files::stamp(path) != known ? cardsIn(path) : recent(shown, QDateTime::currentDateTimeUtc());
            }
            passed.file = Files::stamp(path);
            return passed;
        });
        Workspaces::within(workspace, [&] { noteGone(passed.cards, open); });
        return passed;
    };
    errands_.start(work, [this](std::future<Passed> ended) {
        const Passed passed = ended.get();
        if (passed.number < shown_)
            return;
        shown_ = passed.number;
        known_ = passed.file;
        const QList<InboxCard> &cards = passed.cards;
        cards_.show(cards);
        const auto decidedByChief = [&](const QString &answer) {
            return std::ranges::count_if(cards, [&](const InboxCard &card) { return card.by == chief && card.answer == answer; });
        };
        set_allowed(decidedByChief("Yes"));
        set_refused(decidedByChief("No"));
    });
}

void InboxArchive::keep(const InboxCard &card, const QString &answer, const QString &by, const QString &note, const QDateTime &now)
{
    const auto unlessEmpty = [](const QString &text) { return text.isEmpty() ? std::nullopt : std::optional(text); };
    InboxCard decided = card;
    decided.answered = now;
    decided.answer = answer;
    decided.by = unlessEmpty(by);
    decided.note = unlessEmpty(note);
    run(decided);
}
