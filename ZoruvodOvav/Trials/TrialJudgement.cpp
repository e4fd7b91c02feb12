#include "Creations/FinishStage.h"
#include "Platform/Files.h"
#include "Trials/TrialRun.h"

#include <QFileInfo>

namespace {

struct Judge {
    const QString &work;
    const Trials::Record::Kept kept;
    const QString &reply;
    const QString &data;
    const QString creations;

    using Sentence = std::optional<QString>;

    struct Found {
        Creation creation;
        Blueprint blueprint;
    };
    std::optional<Found> creation(const QString &name) const
    {
        const std::optional<Creation> creation = Creations::read(creations + '/' + name.toLower());
        const std::optional<Blueprint> blueprint = creation ? Blueprints::named(creation->blueprint) : std::nullopt;
        return blueprint ? std::optional(Found{*creation, *blueprint}) : std::nullopt;
    }

    QString resolved(const QString &path) const
    {
        return path.startsWith(Trials::workPrefix) ? work + '/' + path.mid(Trials::workPrefix.size()) : data + '/' + path;
    }

    static bool holds(const QString &text, const QString &part) { return text.contains(part, Qt::CaseInsensitive); }
    static bool isSame(const QString &left, const QString &right) { return left.compare(right, Qt::CaseInsensitive) == 0; }

    // Behind a sentence, in brackets.
    static QString listed(const QString &what, QStringList names)
    {
        names.sort();
        names.removeDuplicates();
        return names.isEmpty() ? QString() : " (" + what + ": " + names.join(", ") + ".)";
    }

    Sentence operator()(const Trial::Creation &wanted) const
    {
        const std::optional<Found> found = creation(wanted.name);
        if (!found)
            return "There's no creation called " + wanted.name + '.';
        const auto isOpen = [&found](const QString &stage) { return !found->creation.finished.contains(stage); };
        if (wanted.stage)
            return isOpen(*wanted.stage) ? Sentence(wanted.name + "'s " + *wanted.stage + " stage isn't finished.") : std::nullopt;
        QStringList open;
        for (const Blueprint::Stage &stage : found->blueprint.stages)
            if (isOpen(stage.name))
                open.append(stage.name);
        if (open.isEmpty())
            return {};
        return wanted.name + " isn't finished: " + open.join(", ") + (open.size() == 1 ? " is left." : " are left.");
    }

    Sentence operator()(const Trial::Checks &wanted) const
    {
        const std::optional<Found> found = creation(wanted.creation);
        if (!found)
            return "There's no creation called " + wanted.creation + '.';
        const StageQuestions questions{.approve = [](const Blueprint::Stage &, const QString &, bool) { return false; },
            .install = [](const ExtensionKit::Extension &) { return false; }};
        const QStringList problems = Creations::rebuild(found->creation, found->blueprint, questions).problems;
        return problems.isEmpty() ? std::nullopt : Sentence(wanted.creation + " doesn't pass its checks: " + problems.mid(0, 3).join(' '));
    }

    Sentence operator()(const Trial::File &wanted) const
    {
        return QFileInfo::exists(resolved(wanted.path)) ? std::nullopt : Sentence(wanted.path + " isn't there.");
    }

    Sentence operator()(const Trial::Contains &wanted) const
    {
        const std::optional<QString> text = Files::textIfReadable(resolved(wanted.path));
        if (!text)
            return wanted.path + " isn't there to read.";
        return text->contains(wanted.text) ? std::nullopt : Sentence(wanted.path + " doesn't have “" + wanted.text + "”.");
    }

    Sentence operator()(const Trial::Lacks &wanted) const
    {
        const std::optional<QString> text = Files::textIfReadable(resolved(wanted.path));
        if (!text)
            return wanted.path + " isn't there to read.";
        return text->contains(wanted.text) ? Sentence(wanted.path + " has “" + wanted.text + "”.") : std::nullopt;
    }

    Sentence operator()(const Trial::Tool &wanted) const
    {
        QStringList names;
        bool wentThrough = false;
        for (const Trials::Record::Call &call : kept.calls) {
            names.append(call.name);
            if (!call.succeeded || !isSame(call.name, wanted.name))
                continue;
            if (holds(call.input + '\n' + call.summary, wanted.text))
                return {};
            wentThrough = true;
        }
        if (wentThrough)
            return "No " + wanted.name + " call had “" + wanted.text + "” in what it was given or what it said.";
        return "No " + wanted.name + " call went through." + listed("The calls", names);
    }

    Sentence operator()(const Trial::NoTool &unwanted) const
    {
        const bool wasCalled = std::ranges::any_of(kept.calls, [&](const auto &call) { return isSame(call.name, unwanted.name); });
        return wasCalled ? Sentence("A " + unwanted.name + " call was made.") : std::nullopt;
    }

    Sentence operator()(const Trial::Asked &wanted) const
    {
        if (kept.asked.contains(wanted.tool, Qt::CaseInsensitive))
            return {};
        return "Nothing was asked about " + wanted.tool + '.' + listed("Asked about", kept.asked);
    }

    Sentence operator()(const Trial::Reply &wanted) const
    {
        return holds(reply, wanted.text) ? std::nullopt : Sentence("The last reply doesn't have “" + wanted.text + "”.");
    }

    Sentence operator()(const Trial::ReplyLacks &unwanted) const
    {
        return holds(reply, unwanted.text) ? Sentence("The last reply has “" + unwanted.text + "”.") : std::nullopt;
    }
};

}

std::optional<QString> Trials::failure(const Trial::Expectation &expectation, const QString &work, const Record &record,
    const QString &reply, const QString &data, const std::optional<QString> &creations)
{
    return std::visit(Judge{work, record.kept(), reply, data, creations.value_or(Creations::folder())}, expectation);
}
