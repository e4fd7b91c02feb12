#include "Sessions/Saved/SavedSession.h"

#include "Formats/Dates.h"
#include "Platform/DataFolder.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Sessions/Saved/ToolSteps.h"

#include <QDir>
#include <algorithm>

bool SavedSession::isID(const QString &text)
{
    return !text.isEmpty() && text != "." && text != ".." && !text.contains('/');
}

QString SavedSession::titleFrom(const QString &prompt)
{
    const QString line = Text::trimmedOfSpaces(prompt.split('\n', Qt::SkipEmptyParts).value(0));
    return Text::isLongerThan(line, 60) ? Text::first(line, 59) + "…" : line;
}

static std::optional<QDateTime> date(const Json &object, const char *name)
{
    const std::optional<QString> text = JsonObject::text(object, name);
    return text ? Dates::read(*text) : std::nullopt;
}

// The elements of a list; none when it isn't one, or holds anything of another kind.
static Json elements(const Json &object, const char *name, bool (*fits)(const Json &))
{
    const Json *list = JsonObject::member(object, name);
    return list && list->is_array() && std::ranges::all_of(*list, fits) ? *list : Json::array();
}

static QList<std::optional<QDateTime>> timesIn(const Json &object)
{
    QList<std::optional<QDateTime>> times;
    for (const Json &time : elements(object, "times", [](const Json &) { return true; }))
        times.append(time.is_string() ? Dates::read(time.get<QString>()) : std::nullopt);
    return times;
}

static QList<Compaction::Mark> marksIn(const Json &object)
{
    const auto isMark = [](const Json &mark) {
        return mark.is_array() && std::ranges::all_of(mark, [](const Json &number) { return number.is_number_integer(); });
    };
    QList<Compaction::Mark> marks;
    for (const Json &mark : elements(object, "marks", isMark))
        if (mark.size() == 3)
            marks.append({mark[0].get<qint64>(), mark[1].get<qint64>(), mark[2].get<qint64>()});
    return marks;
}

QString SavedSession::setAside(const QString &file)
{
    const QString folder = file.section('/', 0, -2), name = file.section('/', -1);
    const QString kept = Files::freeName(folder, QString(name).replace(".json", " unreadable.json"));
    QFile old(file);
    if (!old.rename(folder + '/' + kept))
        throw Failure(QString("“%1” isn't a saved session, and couldn't be renamed: %2.").arg(name, old.errorString()));
    return kept;
}

// Where a folder is now. One of the data folder moves with that, as to a new computer with another name for the user.
static QString found(const QString &folder)
{
    const QString &data = DataFolder::path(), mark = '/' + data.section('/', -2) + '/';
    const qsizetype at = folder.lastIndexOf(mark);
    if (at < 0 || QFileInfo::exists(folder))
        return folder;
    const QString moved = data + '/' + folder.mid(at + mark.size());
    return QFileInfo(moved).isDir() ? moved : folder;
}

SavedSession SavedSession::read(const QString &file)
{
    const std::optional<Files::Stamp> stamp = Files::stamp(file); // before reading: a change meanwhile is noticed later
    const QByteArray contents = Files::existing(file);
    const NotASavedSession refused(file.section('/', -1) + " isn't a saved session.");
    std::optional<Json> object = JsonText::read(contents);
    if (!object)
        throw refused;
    const std::optional<QString> id = JsonObject::text(*object, "id"), provider = JsonObject::text(*object, "provider");
    const std::optional<QDateTime> created = date(*object, "created"), updated = date(*object, "updated");
    const Json *history = JsonObject::member(*object, "history");
    if (!id || !isID(*id) || !provider || !created || !updated || !history || !history->is_array() ||
        !std::ranges::all_of(*history, [](const Json &item) { return item.is_object(); }))
        throw refused;

    const auto text = [&](const char *name) { return JsonObject::text(*object, name).value_or(QString()); };
    const auto texts = [&](const char *name) { return JsonObject::texts(*object, name).value_or(QStringList()); };
    const Json *asked = JsonObject::member(*object, "asked");
    SavedSession saved{
        .info = {.id = *id,
            .title = text("title"),
            .agent = text("agent"),
            .providerName = *provider,
            .model = text("model"),
            .folder = found(JsonObject::text(*object, "folder").value_or(QDir::homePath())),
            .created = *created,
            .updated = *updated,
            .project = text("project")},
        .instructions = text("instructions"),
        .contextTokens = JsonObject::integer(*object, "contextTokens").value_or(0),
        .skills = texts("skills"),
        .asked = asked ? JsonObject::table(*asked).value_or(QMap<QString, QString>()) : QMap<QString, QString>(),
        .readOutsideContent =
            JsonObject::boolean(*object, "readOutsideContent").value_or(JsonObject::boolean(*object, "readWeb").value_or(false)),
        .readPrivateContent = JsonObject::boolean(*object, "readPrivateContent").value_or(false),
        .allowed = texts("allowed"),
        .times = timesIn(*object),
        .marks = marksIn(*object),
        .stamp = stamp,
    };
    for (const Json &step : elements(*object, "tools", [](const Json &step) { return step.is_object(); }))
        if (const std::optional<ToolStep> kept = ToolSteps::read(step))
            saved.steps.append(*kept);
    for (const Json &entry : elements(*object, "unrecorded", [](const Json &entry) { return entry.is_object(); }))
        if (const std::optional<ChatRecord::Entry> kept = ChatRecord::entry(JsonText::compact(entry)))
            saved.unrecorded.append(*kept);
    for (Json &item : (*object)["history"]) // it may hold many pictures: none is copied
        saved.history.append(std::move(item));
    return saved;
}

QByteArray SavedSession::data() const
{
    Json object{
        {"id", info.id},
        {"title", info.title},
        {"agent", info.agent},
        {"provider", info.providerName},
        {"model", info.model},
        {"folder", info.folder},
        {"project", info.project},
        {"created", Dates::written(info.created)},
        {"updated", Dates::written(info.updated)},
        {"instructions", instructions},
        {"contextTokens", contextTokens},
        {"skills", skills},
        {"asked", JsonObject::of(asked)},
        {"readOutsideContent", readOutsideContent},
        {"readPrivateContent", readPrivateContent},
        {"allowed", allowed},
        {"history", history},
        {"times", Json::array()},
    };
    for (const std::optional<QDateTime> &time : times)
        object["times"].push_back(time ? Json(Dates::written(*time)) : Json());
    for (const Compaction::Mark &mark : marks)
        object["marks"].push_back({mark.history, mark.said, mark.tokens});
    for (const ToolStep &step : steps)
        object["tools"].push_back(ToolSteps::json(step));
    for (const ChatRecord::Entry &entry : unrecorded)
        object["unrecorded"].push_back(ChatRecord::json(entry));
    return JsonText::pretty(object);
}
