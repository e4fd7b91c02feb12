#include "Browser/Lists/BrowserHistory.h"

#include "Browser/BrowserAddress.h"
#include "Browser/Lists/UUIDText.h"
#include "Formats/Dates.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Shared/KeptFile.h"

#include <QFileInfo>
#include <QSet>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <pthread.h>
#include <thread>

using namespace std::chrono_literals;

static constexpr int most = 2000;
static constexpr int longestAddress = 10'000; // a page may lead itself on for ever, to addresses of two megabytes

static std::optional<QList<Visit>> decoded(const Json &json)
{
    if (!json.is_array())
        return {};
    QList<Visit> visits;
    for (const Json &each : json) {
        const QString id = UUIDText::read(JsonObject::text(each, "id").value_or(""));
        const std::optional<QString> title = JsonObject::text(each, "title"), url = JsonObject::text(each, "url");
        const std::optional<QDateTime> at = Dates::read(JsonObject::text(each, "at").value_or(""));
        if (id.isEmpty() || !title || !url || !at)
            return {};
        visits.append({.id = id, .title = *title, .url = QUrl(*url), .at = *at});
    }
    return visits;
}

static QByteArray line(const Json &visit)
{
    return JsonText::compact(visit, JsonText::Slashes::Escaped);
}

static QByteArray line(const Visit &visit)
{
    return line(Json{{"id", visit.id}, {"title", visit.title}, {"url", visit.address()}, {"at", Dates::written(visit.at)}});
}

// The file has a thread of its own, which keeps its lines and is only told what changes: a page that has come holds up the main thread as
// briefly as the first, however many there were.
struct BrowserHistory::File {
    using Change = std::function<void(QByteArrayList &lines)>;

    const QString workspace;
    KeptFile kept{workspace + "/browser/history.json"};
    QByteArrayList lines{}; // a visit each
    std::mutex mutex{}; // guards what follows
    std::condition_variable moved{};
    QList<Change> waiting{};
    bool isWriting = false;
    bool isOver = false;
    std::thread thread{}; // from the first change on

    void change(const Change &change)
    {
        {
            const std::lock_guard lock(mutex);
            waiting.append(change);
            if (!thread.joinable())
                thread = std::thread([this] { write(); });
        }
        moved.notify_all();
    }

    void write()
    {
        const sched_param none{};
        ::pthread_setschedparam(::pthread_self(), SCHED_BATCH, &none); // or it may push the main thread aside when that wakes it
        const auto isWanted = [this] { return isOver || !waiting.isEmpty(); };
        bool isSaved = true;
        for (std::unique_lock lock(mutex); !isOver || !waiting.isEmpty();) {
            if (isSaved)
                moved.wait(lock, isWanted);
            else
                moved.wait_for(lock, 3s, isWanted); // the disk may have room again
            const QList<Change> changes = std::exchange(waiting, {});
            if (isSaved && changes.isEmpty())
                continue;
            isWriting = true;
            lock.unlock();
            for (const Change &change : changes)
                change(lines);
            isSaved = !QFileInfo::exists(workspace) || kept.writeText("[\n" + lines.join(",\n") + "\n]");
            lock.lock();
            isWriting = false;
            moved.notify_all();
        }
    }
};

BrowserHistory::BrowserHistory(const QString &workspace) : file_(new File{.workspace = workspace})
{
    const auto understood = [this](const Json &json) {
        const std::optional<QList<Visit>> visits = decoded(json);
        if (visits)
            for (const Json &visit : json)
                file_->lines.append(line(visit));
        return visits;
    };
    visits_ = file_->kept.read(understood).value_or(QList<Visit>());
}

BrowserHistory::~BrowserHistory()
{
    {
        const std::lock_guard lock(file_->mutex);
        file_->isOver = true;
    }
    file_->moved.notify_all();
    if (file_->thread.joinable())
        file_->thread.join();
}

void BrowserHistory::finish()
{
    std::unique_lock lock(file_->mutex);
    file_->moved.wait(lock, [this] { return !file_->isWriting && file_->waiting.isEmpty(); });
}

void BrowserHistory::note(const QString &title, const QUrl &url, const QDateTime &at)
{
    if (!BrowserAddress::isWeb(url) || url.toEncoded().size() > longestAddress)
        return;
    const bool isAgain = !visits_.isEmpty() && visits_.first().url == url;
    Visit visit = isAgain ? visits_.takeFirst() : Visit{.id = UUIDText::made(), .title = title, .url = url};
    visit.at = at;
    if (!title.isEmpty())
        visit.title = title;
    visits_.prepend(visit);
    if (!isAgain && visits_.size() > most)
        visits_.remove(most, visits_.size() - most);
    file_->change([visit, isAgain](QByteArrayList &lines) {
        if (isAgain)
            lines.removeFirst();
        lines.prepend(line(visit));
        if (!isAgain && lines.size() > most)
            lines.remove(most, lines.size() - most);
    });
    emit changed();
}

void BrowserHistory::clear()
{
    visits_.clear();
    file_->change([](QByteArrayList &lines) { lines.clear(); });
    emit changed();
}

QList<Visit> BrowserHistory::found(const QString &words, int most) const
{
    const QString wanted = Text::folded(Text::trimmedOfSpaces(words));
    QList<Visit> found;
    QSet<QUrl> seen;
    for (const Visit &visit : visits_) {
        if (found.size() >= most)
            break;
        if (seen.contains(visit.url))
            continue;
        seen.insert(visit.url);
        if (wanted.isEmpty() || Text::folded(visit.title + '\n' + visit.address()).contains(wanted))
            found.append(visit);
    }
    return found;
}

QString BrowserHistory::when(const Visit &visit, const QDateTime &now) const
{
    const QDateTime at = visit.at.toLocalTime();
    return at.date() == now.date() ? Text::partsOfTime(at, "jmm") : Text::dateAndTime(at);
}

QString BrowserHistory::titleOf(const Visit &visit) const
{
    return BrowserAddress::title(visit.title, visit.url);
}
