#include "Trials/TrialRun.h"

#include "Permissions/Permissions.h"
#include "Platform/AgentWork.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Providers/Prices.h"
#include "Records/UsageRecord.h"
#include "Sessions/Session.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QUuid>

bool Trials::isInUsersData(const QStringList &programs)
{
    // Also where a link leads there, or to a folder that isn't made yet.
    const QString place = Files::resolved(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
    const QString data = Files::resolved(DataFolder::path());
    return std::ranges::any_of(programs + QStringList{"harness"},
        [&](const QString &program) { return Files::isAtOrIn(data, Files::resolved(place + '/' + program)); });
}

ApprovalAnswer Trials::answer(const ApprovalRequest &request, const QStringList &approving)
{
    static const QRegularExpression stage("Approve the (.+) stage\\?");
    const QString name = request.tool == "Creation" ? stage.match(request.question).captured(1) : QString();
    if (!name.isEmpty() && (approving.contains("*") || approving.contains(name)))
        return {ApprovalAnswer::Yes()};
    return {};
}

// What the trial brings along. Files of the data folder that are there already stay as they are.
static void prepare(const Trial &trial, const QString &work)
{
    Files::makeFolder(work);
    if (QFileInfo(trial.folder + "/folder").isDir())
        Files::copy(trial.folder + "/folder", work);
    AgentWork::signAll(work); // nobody misses these
    const QDir seeds(trial.folder + "/data");
    QDirIterator items(seeds.path(), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (items.hasNext()) {
        const QString item = items.next(), target = DataFolder::path() + '/' + seeds.relativeFilePath(item);
        if (items.fileInfo().isDir()) {
            Files::makeFolder(target);
        } else if (!QFileInfo::exists(target)) {
            Files::makeFolder(QFileInfo(target).path());
            Files::copy(item, target);
        }
    }
}

static std::shared_ptr<Permissions> permissionsFor(const Trial &trial, const QString &work)
{
    const Permissions::Rules own = Permissions::load(PermissionMode::Ask, true)->rules();
    return std::make_shared<Permissions>(Permissions::Rules{.mode = PermissionMode::Ask,
        .allow = own.allow + QStringList{"Read(" + work + ')', "Read(" + work + "/**)"} + trial.allow,
        .ask = own.ask,
        .deny = own.deny + trial.deny,
        .canAsk = true});
}

// Why a trial ended before it could be judged.
struct Ended : Failure {
    using Failure::Failure;
};

namespace {

class Run {
public:
    Run(const Trial &trial, const Trials::Setting &setting) : trial_(trial), setting_(setting) { }

    TrialResult perform()
    {
        QStringList failures;
        try {
            if (Trials::isInUsersData(setting_.programs))
                throw Ended(
                    "Trials run in a data folder of their own, never yours: give one with --data, or let the command line make one.");
            work();
            failures = judge();
        } catch (const Ended &end) {
            failures = {end.message()};
        } catch (const Failure &failure) {
            failures = {"It couldn't be run: " + failure.message()};
        }
        return {.trial = trial_.name,
            .model = setting_.model.id,
            .failures = failures,
            .cost = cost(),
            .seconds = std::chrono::duration<double>(BootClock::now() - start_).count(),
            .reply = reply_};
    }

private:
    void work()
    {
        work_ = DataFolder::path() + "/trials/" + trial_.name + '-' + QUuid::createUuid().toString(QUuid::WithoutBraces).left(8).toUpper();
        prepare(trial_, work_);
        CallerContext context{.permissions = permissionsFor(trial_, PathPattern::resolved(work_, QDir::homePath())),
            .ask = [this](const ApprovalRequest &request) { return answer(request); },
            .apiKey = setting_.apiKey,
            .usage = UsageRecord::current()};
        Session session({.agent = Agent::plain(),
            .model = setting_.model,
            .apiKey = setting_.apiKey(setting_.model),
            .folder = work_,
            .context = context});
        for (qsizetype at = 0; at < trial_.prompts.size(); ++at) {
            const QString &prompt = trial_.prompts[at];
            setting_.report("> " + Text::shortened(prompt.split('\n', Qt::SkipEmptyParts).join(' '), 160));
            const TurnResult turn = session.send({prompt}, [this](const AgentEvent &event) { hear(event); });
            if (!turn.reply.http.isSuccess()) {
                reply_.clear();
                throw Ended("Prompt " + QString::number(at + 1) + " wasn't answered: the request failed " + turn.reply.whyFailed());
            }
            reply_ = turn.said;
        }
    }

    QStringList judge() const
    {
        QStringList failures;
        for (const Trial::Expectation &expectation : trial_.expectations)
            if (const std::optional<QString> failure = Trials::failure(expectation, work_, record_, reply_, DataFolder::path()))
                failures.append(*failure);
        if (const double spent = cost(); spent > trial_.costLimit)
            failures.append("It cost " + Prices::shown(spent) + ", over its limit of " + Prices::shown(trial_.costLimit) + '.');
        return failures;
    }

    // The log keeps whole seconds.
    double cost() const { return UsageRecord::current().total(QDateTime::fromSecsSinceEpoch(date_.toSecsSinceEpoch())).cost; }

    void hear(const AgentEvent &event)
    {
        if (const auto *call = std::get_if<AgentEvent::ToolCall>(&event.what)) {
            setting_.report("  ● " + call->name + (call->input.isEmpty() ? "" : '(' + Text::first(call->input, 100) + ')'));
        } else if (const auto *result = std::get_if<AgentEvent::ToolResult>(&event.what)) {
            const QString name = result->call ? result->call->name : result->name,
                          input = result->call ? result->call->input : result->input;
            record_.add({name, input, result->summary, result->succeeded});
            setting_.report("    ⎿ " + Text::first(result->summary, 120));
        } else if (const auto *notice = std::get_if<AgentEvent::Notice>(&event.what)) {
            setting_.report("  ※ " + Text::first(notice->text, 160));
        }
    }

    ApprovalAnswer answer(const ApprovalRequest &request)
    {
        record_.ask(request.tool);
        const ApprovalAnswer answer = Trials::answer(request, trial_.approve);
        setting_.report("  ? " + request.question + ' ' +
            (request.tool == "Creation" ? "" : '(' + request.tool + ": " + Text::first(request.subject, 80) + ") ") + "→ " +
            (answer.isNo() ? "no" : "yes"));
        return answer;
    }

    const Trial trial_;
    const Trials::Setting setting_;
    const BootClock::time_point start_ = BootClock::now();
    const QDateTime date_ = QDateTime::currentDateTimeUtc();
    QString work_, reply_;
    Trials::Record record_;
};

}

TrialResult Trials::run(const Trial &trial, const Setting &setting)
{
    return Run(trial, setting).perform();
}
