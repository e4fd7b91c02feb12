#include "Inbox/InboxArchive.h"

#include "Platform/Gate.h"
#include "Platform/KeepTrying.h"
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

// Each pass begins from what the file holds by then, whoever wrote it.
void InboxArchive::run(const std::optional<InboxCard> &decided)
{
    struct Passed {
        int number;
        std::optional<QList<InboxCard>> cards; // absent when the file is as it was
        std::optional<Files::Stamp> file;
    };
    const auto work = [path = workspace_.folder + "/inbox.json", decided, known = known_] {
        static int passes = 0;
        return gate().run([&] {
            Passed passed{.number = ++passes};
            if (decided && QFileInfo::exists(path.section('/', 0, -2))) { // else the workspace was deleted meanwhile
                if (!add(*decided, path, passed.cards.emplace()))
                    addLater(*decided, path);
            } else if (!known || Files::stamp(path) != known) {
                passed.cards = cardsIn(path);
            }
            passed.file = Files::stamp(path);
            return passed;
        });
    };
    errands_.start(work, [this](std::future<Passed> ended) {
        const Passed passed = ended.get();
        if (passed.number < shown_)
            return;
        shown_ = passed.number;
        known_ = passed.file;
        const QDateTime now = QDateTime::currentDateTimeUtc();
        if (!passed.cards && (cards_.rows().isEmpty() || !isOld(cards_.rows().last(), now)))
            return;
        const QList<InboxCard> cards = passed.cards ? *passed.cards : recent(cards_.rows(), now);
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
