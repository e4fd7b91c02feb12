#include "Browser/Lists/BrowserHistory.h"

#include "Browser/BrowserAddress.h"
#include "Browser/Lists/UUIDText.h"
#include "Formats/Dates.h"
#include "Platform/Text.h"
#include "Shared/KeptFile.h"

#include <QFileInfo>
#include <QSet>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

static constexpr qsizetype most = 2000;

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

// Keeps a list of its own and is only told what changes in it: handing over the whole list would hold up the main thread.
struct BrowserHistory::File {
    using Change = std::function<void(QList<Visit> &)>;

    const QString workspace;
    KeptFile kept{workspace + "/browser/history.json"};
    QList<Visit> visits{};
    std::mutex mutex{}; // guards what follows
    std::condition_variable rested{};
    QList<Change> waiting{};
    bool isWriting = false;

    void write()
    {
        for (;;) {
            QList<Change> changes;
            {
                const std::lock_guard lock(mutex);
                changes.swap(waiting);
                isWriting = !changes.isEmpty();
                if (!isWriting)
                    return rested.notify_all();
            }
            for (const Change &change : changes)
                change(visits);
            Json list = Json::array();
            for (const Visit &visit : visits)
                list.push_back({{"id", visit.id},
                    {"title", visit.title},
                    {"url", visit.url.toString(QUrl::FullyEncoded)},
                    {"at", Dates::written(visit.at)}});
            if (QFileInfo::exists(workspace))
                kept.write(list);
        }
    }
};

BrowserHistory::BrowserHistory(const QString &workspace) : file_(new File{.workspace = workspace})
{
    file_->visits = file_->kept.read(decoded).value_or(QList<Visit>());
    visits_ = file_->visits;
    visits_.detach(); // each side changes its own
}

void BrowserHistory::finish()
{
    std::unique_lock lock(file_->mutex);
    file_->rested.wait(lock, [this] { return !file_->isWriting; });
}

template <class Change>
void BrowserHistory::change(Change change)
{
    change(visits_);
    {
        const std::lock_guard lock(file_->mutex);
        file_->waiting.append(change);
        if (!std::exchange(file_->isWriting, true))
            std::thread([file = file_] { file->write(); }).detach();
    }
    emit changed();
}

void BrowserHistory::note(const QString &title, const QUrl &url, const QDateTime &at)
{
    if (!BrowserAddress::isWeb(url))
        return;
    change([visit = Visit{.id = UUIDText::made(), .title = title, .url = url, .at = at}](QList<Visit> &visits) {
        if (!visits.isEmpty() && visits.first().url == visit.url) {
            Visit &last = visits.first();
            last.at = visit.at;
            if (!visit.title.isEmpty())
                last.title = visit.title;
            return;
        }
        visits.prepend(visit);
        if (visits.size() > most)
            visits.remove(most, visits.size() - most);
    });
}

void BrowserHistory::clear()
{
    change([](QList<Visit> &visits) { visits.clear(); });
}

QList<Visit> BrowserHistory::found(const QString &words, int most) const
{
    const QString wanted = Text::trimmedOfSpaces(words);
    QList<Visit> found;
    QSet<QUrl> seen;
    for (const Visit &visit : visits_) {
        if (found.size() >= most)
            break;
        if (seen.contains(visit.url))
            continue;
        seen.insert(visit.url);
        if (wanted.isEmpty() || visit.title.contains(wanted, Qt::CaseInsensitive) ||
            visit.url.toString(QUrl::FullyEncoded).contains(wanted, Qt::CaseInsensitive))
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
