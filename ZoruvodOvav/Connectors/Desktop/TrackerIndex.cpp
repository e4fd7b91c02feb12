#include "Connectors/Desktop/FileIndex.h"
#include "Connectors/Desktop/GLibWork.h"

#include <QUrl>
#include <libtracker-sparql/tracker-sparql.h>

extern "C" Q_DECL_EXPORT void askFileIndex(const QStringList &words, QList<FileIndex::Paths> &found, std::stop_token stop)
{
    const GLibWork work(stop, std::chrono::seconds(30));
    const auto bus = sessionBus(work);
    const auto index = held(work([&](auto *, auto **error) {
        return tracker_sparql_connection_bus_new("org.freedesktop.Tracker3.Miner.Files", nullptr, bus.get(), error);
    }));
    const auto question = held(work([&](auto *cancellable, auto **error) {
        return tracker_sparql_connection_query_statement(
            index.get(), "SELECT DISTINCT ?file { ?text fts:match ~words ; nie:isStoredAs ?file }", cancellable, error);
    }));
    for (QString word : words) {
        tracker_sparql_statement_bind_string(question.get(), "words", ('"' + word.replace('"', "\"\"") + "\"*").toUtf8().constData());
        const auto answer = held(
            work([&](auto *cancellable, auto **error) { return tracker_sparql_statement_execute(question.get(), cancellable, error); }));
        FileIndex::Paths paths;
        while (work([&](auto *cancellable, auto **error) { return tracker_sparql_cursor_next(answer.get(), cancellable, error); }))
            paths.insert(QUrl(QString::fromUtf8(tracker_sparql_cursor_get_string(answer.get(), 0, nullptr))).toLocalFile());
        found.append(paths);
    }
}
