#include "Tools/Shared/CreationTools.h"

#include "Formats/PathPattern.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"
#include "Tools/Shared/KnowledgeTools.h"

#include <algorithm>

// A handle means one creation, a title perhaps several. In capitals, a name is a title before it is a handle.
static QList<Creation> called(const QString &name, const QList<Creation> &creations)
{
    const auto those = [&](const auto &isMeant) {
        QList<Creation> found = creations;
        found.removeIf([&](const Creation &creation) { return !isMeant(creation); });
        return found;
    };
    QList<Creation> found = those([&](const Creation &creation) { return creation.handle == name; });
    if (found.isEmpty())
        found = those([&](const Creation &creation) { return creation.title.compare(name, Qt::CaseInsensitive) == 0; });
    if (found.isEmpty())
        found = those([&](const Creation &creation) { return creation.handle == name.toLower(); });
    return found;
}

static QStringList handlesOf(const QList<Creation> &creations)
{
    QStringList handles;
    for (const Creation &creation : creations)
        handles.append(creation.handle);
    return handles;
}

static ToolOutput severalCalled(const QString &name, const QList<Creation> &found)
{
    return ToolOutput::refused("There are " + QString::number(found.size()) + " creations called " + name +
            ". Name the one you mean by its handle: " + handlesOf(found).join(", ") + '.',
        "Several called " + name);
}

std::variant<CreationTools::Found, ToolOutput> CreationTools::find(const QString &name, const ToolContext &context)
{
    const QList<Creation> creations = Creations::discover(Creations::folder(context.project));
    const QList<Creation> found = called(name, creations);
    if (found.size() > 1)
        return severalCalled(name, found);
    if (found.isEmpty())
        return ToolOutput::refused((name.isEmpty() ? "No creation was named. " : "There's no creation called " + name + ". ") +
                (creations.isEmpty() ? "There are none here yet; start one with start_creation."
                                     : "The creations here: " + handlesOf(creations).join(", ") + '.'),
            "No such creation");
    const Creation &creation = found.first();
    const std::optional<Blueprint> blueprint = Blueprints::named(creation.blueprint);
    if (!blueprint)
        return ToolOutput::refused(
            creation.title + " was made with the " + creation.blueprint + " blueprint, which the harness no longer has.",
            "Its blueprint is missing");
    return Found{creation, *blueprint};
}

static constexpr QLatin1String knowledge("knowledge:"); // before a bundle's key

static std::optional<KnowledgeBundle> bundleCalled(const QString &name, const ToolContext &context)
{
    const auto found = KnowledgeTools::bundle(name, context);
    const auto *available = std::get_if<Knowledge::AvailableBundle>(&found);
    return available ? std::optional(available->bundle) : std::nullopt;
}

std::variant<QStringList, ToolOutput> CreationTools::resolve(const QStringList &uses, const QString &except, const ToolContext &context)
{
    QList<Creation> creations = Creations::discover(Creations::folder(context.project));
    creations.removeIf([&](const Creation &creation) { return creation.handle == except; });
    QStringList kept;
    for (const QString &name : uses) {
        if (const QList<Creation> found = called(name, creations); found.size() > 1) {
            return severalCalled(name, found);
        } else if (!found.isEmpty()) {
            kept.append(found.first().handle);
        } else if (const auto bundle = bundleCalled(QString(name).remove(knowledge), context)) {
            kept.append(knowledge + bundle->key());
        } else {
            QStringList bundles;
            for (const Knowledge::AvailableBundle &each : Knowledge::available(context.agent, context.project))
                bundles.append(each.bundle.key());
            const auto listed = [](const QStringList &names) { return names.isEmpty() ? "none" : names.join(", "); };
            return ToolOutput::refused("There's no creation or knowledge bundle called " + name +
                    " here to draw on. Creations: " + listed(handlesOf(creations)) + ". Knowledge bundles: " + listed(bundles) + '.',
                "Nothing called " + name);
        }
    }
    kept.removeDuplicates();
    return kept;
}

static QString aboutBundle(const QString &key, const ToolContext &context)
{
    const std::optional<KnowledgeBundle> bundle = bundleCalled(key, context);
    if (!bundle)
        return "- The knowledge bundle " + key + ", which this session can't read: tell the user.";
    return "- The knowledge bundle " + bundle->key() + ": “" + bundle->title + "”" + Text::following(". ", bundle->description) +
        " Its facts are this creation's facts: search it (search_knowledge) and read what bears on each part before you write that part, "
        "take names, figures and dates as it has them, and say so where it doesn't cover something instead of filling the gap.";
}

static QString aboutCreation(const Creation &creation, const QList<Blueprint> &blueprints)
{
    const auto found = std::ranges::find(blueprints, creation.blueprint, &Blueprint::name);
    const auto blueprint = found == blueprints.end() ? std::nullopt : std::optional(*found);
    return "- " + creation.handle + ": “" + creation.title + "”, made with the " + creation.blueprint + " blueprint (" +
        creation.status(blueprint) + "), in " + PathPattern::abbreviated(creation.folder) + ". " +
        (blueprint && !blueprint->offers.isEmpty() ? blueprint->offers : "Read what you need from its files.");
}

QStringList CreationTools::sources(const Creation &creation, const ToolContext &context)
{
    if (creation.uses.isEmpty())
        return {};
    const QList<Creation> creations = Creations::discover(Creations::folder(context.project));
    const QList<Blueprint> blueprints = Blueprints::discover().blueprints;
    QStringList lines;
    for (const QString &used : creation.uses) {
        const auto source = std::ranges::find(creations, used, &Creation::handle);
        lines.append(used.startsWith(knowledge) ? aboutBundle(used.mid(knowledge.size()), context)
                : source == creations.end()     ? "- The creation " + used + ", which isn't here any more: tell the user."
                                                : aboutCreation(*source, blueprints));
    }
    return lines;
}

QMap<QString, QString> CreationTools::event(const Creation &creation, const QString &stage)
{
    return {{"creation", creation.handle}, {"title", creation.title}, {"blueprint", creation.blueprint}, {"stage", stage}};
}

QString CreationTools::author(const ToolContext &context)
{
    return (context.agent.isDefault() ? "harness" : context.agent.handle) + '/' + (context.model ? context.model->id : "model");
}

QString CreationTools::ruleName(const QString &handle, const ToolContext &context)
{
    return context.project ? context.project->handle + '/' + handle : handle;
}

static PermissionRequest requestToRun(const QString &tool, const QString &name, const QString &whatItIs)
{
    const QString subject = "run " + name;
    return {.tool = tool,
        .subject = subject,
        .actions = QList<PermissionRequest::Action>{{subject}},
        .question = "Build and run " + name + "? It's " + whatItIs};
}

PermissionRequest CreationTools::appRequest(const QString &handle, const ToolContext &context)
{
    return requestToRun(
        "App", ruleName(handle, context), "an app written in this session. Its code runs on this " MACHINE ", with no window shown.");
}

PermissionRequest CreationTools::requestToRunApp(const QString &name, const ToolContext &context)
{
    const auto found = find(name, context);
    const auto *creation = std::get_if<Found>(&found);
    return appRequest(creation ? creation->creation.handle : name.toLower(), context);
}

PermissionRequest CreationTools::programRequest(const QString &handle, const ToolContext &context)
{
    return requestToRun("Program", ruleName(handle, context),
        "a program written in this session, and runs on this " MACHINE " as you: it can read your files and use the network.");
}

PermissionRequest CreationTools::serviceRequest(const QString &handle, const ToolContext &context)
{
    return requestToRun("Service", ruleName(handle, context), "a program written in this session; only this " MACHINE " can reach it.");
}
