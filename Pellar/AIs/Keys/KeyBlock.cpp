#include "AIs/Keys/KeyBlock.h"

#include "AIs/Models/ModelShelf.h"
#include "Providers/Providers.h"

static QString thingsMade(ModelCategory category)
{
    static const QMap<ModelCategory, QString> words{
        {ModelCategory::Text, "text"}, {ModelCategory::Image, "images"}, {ModelCategory::Video, "video"}, {ModelCategory::Music, "music"}};
    return words[category];
}

static QString named(const AddedModel &model)
{
    return ModelShelf::named(model.name, model.provider);
}

// The name of a key that the model needs and that fails.
static std::optional<QString> failingKey(const Model &model, const KeyHealth &health)
{
    const Provider *provider = Providers::named(model.provider);
    if (!provider || provider->keyName().isEmpty() || !health.isInTrouble(provider->keyName()))
        return {};
    return provider->keyName();
}

std::optional<KeyBlock::Row> KeyBlock::rowFor(const Model &model, const QStringList &agents, bool canChange, const KeyHealth &health)
{
    const std::optional<QString> key = failingKey(model, health);
    if (!key || (canChange && health.standIn(model)))
        return {};
    return Row{.provider = *key,
        .category = ModelCategory::Text,
        .model = model.reference(),
        .modelName = model.name,
        .agents = agents,
        .backup = canChange ? health.backup(model) : std::nullopt,
        .canChange = canChange,
        .cannotReach = health.cannotReach(*key),
        .backupsOff = !KeyHealth::allowsBackups()};
}

QList<KeyBlock::Row> KeyBlock::rowsFor(const QList<Agent> &agents, const KeyHealth &health)
{
    QList<Agent> byName = agents;
    std::ranges::stable_sort(byName, {}, &Agent::name);
    QList<Row> rows;
    for (const Agent &agent : byName) {
        const std::optional<Model> brain = agent.brain();
        const std::optional<Row> row = brain ? rowFor(*brain, {agent.name}, true, health) : std::nullopt;
        if (!row)
            continue;
        const auto same = std::ranges::find(rows, row->id(), &Row::id);
        if (same == rows.end()) {
            rows.append(*row);
            continue;
        }
        same->agents.append(agent.name);
        if (same->model != row->model)
            same->modelName = same->provider + "'s models";
    }
    std::ranges::stable_sort(rows, {}, &Row::provider);
    return rows;
}

QList<KeyBlock::Row> KeyBlock::rowsForDefaults(const KeyHealth &health)
{
    QList<Row> rows;
    if (health.hasPutOffDefaults())
        return rows;
    for (const auto &[model, provider] : health.defaultsInTrouble())
        rows.append({.provider = provider,
            .category = model.category,
            .model = model.reference(),
            .modelName = model.name,
            .backup = health.backup(model),
            .canChange = true,
            .cannotReach = health.cannotReach(provider),
            .backupsOff = !KeyHealth::allowsBackups()});
    return rows;
}

bool KeyBlock::isBlocking() const
{
    return std::ranges::any_of(rows, [](const Row &row) { return row.category == ModelCategory::Text; });
}

QString KeyBlock::title() const
{
    QSet<QString> providers;
    for (const Row &row : rows)
        providers.insert(row.provider.toLower());
    const bool isKeyRefused = std::ranges::any_of(rows, [](const Row &row) { return !row.cannotReach; });
    if (providers.size() == 1)
        return rows.first().provider + (isKeyRefused ? "'s key isn't working" : " can't be reached");
    return isKeyRefused ? KeyHealth::tally(providers.size()) : QString::number(providers.size()) + " providers can't be reached";
}

QString KeyBlock::closing() const
{
    if (!isBlocking())
        return words.isEmpty() ? "OK" : "Continue";
    const auto hasWayOut = [](const Row &row) { return row.category == ModelCategory::Text && row.backup; };
    return std::ranges::any_of(rows, hasWayOut) ? "Not Now" : "OK";
}

QString BlockedModel::until() const
{
    return cannotReach ? "while " + provider + " can't be reached" : "until " + provider + "'s key is replaced";
}

QString BlockedModel::heading() const
{
    QString kind = nameOf(category);
    kind[0] = kind[0].toUpper();
    return provider + " · " + kind;
}

QString BlockedModel::symbol() const
{
    static const QMap<ModelCategory, QString> symbols{{ModelCategory::Text, "text.bubble"}, {ModelCategory::Image, "photo"},
        {ModelCategory::Video, "film"}, {ModelCategory::Music, "music.note"}};
    return symbols[category];
}

QString BlockedModel::useTitle() const
{
    return backup ? "Use " + named(*backup) : QString();
}

QString BlockedModel::advice() const
{
    return category == ModelCategory::Text ? chatAdvice() : defaultAdvice();
}

// Until when a backup would stand in.
static QString untilItWorks(const BlockedModel &blocked)
{
    return blocked.cannotReach ? "until " + blocked.provider + " answers again (it's asked every five minutes)"
                               : "until the key works again";
}

QString BlockedModel::defaultAdvice() const
{
    const QString things = thingsMade(category);
    const QString what = modelName + ", your default for " + things + ", can't be used " + until() + '.';
    if (!backup)
        return what + withoutBackup("model for " + things, "before asking for any");
    return what + ' ' + named(*backup) + " is your backup for it. Use it, and it's your default for " + things + ' ' + untilItWorks(*this) +
        ", when you'll be asked whether to switch back.";
}

// Unlike `Text::andList`, without a comma before the "and".
static QString joinedByAnd(const QStringList &names)
{
    return names.size() < 2 ? names.join("") : names.mid(0, names.size() - 1).join(", ") + " and " + names.last();
}

QString BlockedModel::chatAdvice() const
{
    if (!canChange)
        return "This chat was started with " + modelName + " and can only carry on with it. " +
            (cannotReach ? "Try again once " + provider + " can be reached, or start a new chat."
                         : "Replace " + provider + "'s key in AIs, in the toolbar, to continue here, or start a new chat.");
    const QString what = agents.isEmpty() ? modelName + " can't be used " + until() + '.'
                                          : joinedByAnd(agents) + (agents.size() == 1 ? " is" : " are") + " set to use " + modelName +
            ", which can't be used " + until() + '.';
    if (!backup)
        return what + withoutBackup("text model", "to continue");
    const QString settings = agents.isEmpty() ? QString()
        : agents.size() == 1                  ? ' ' + agents.first() + "'s own settings aren't changed."
                                              : " Their own settings aren't changed.";
    return what + ' ' + named(*backup) + " is your backup for it. Use it to continue? It stands in for " + provider + "'s models " +
        untilItWorks(*this) + ", when you'll be asked whether to switch back." + settings;
}

QString BlockedModel::withoutBackup(const QString &kind, const QString &action) const
{
    if (backupsOff)
        return " Model backups are turned off in Settings, under Permissions, so nothing stands in for it. " +
            (cannotReach ? "Try again once " + provider + " can be reached."
                         : "Replace " + provider + "'s key in AIs, in the toolbar, " + action + '.');
    return " You have no backup for it: another " + kind + " that you've added at the same quality. " +
        (cannotReach ? "Add one in AIs, in the toolbar, or try again once " + provider + " can be reached."
                     : "Add one, or replace " + provider + "'s key, in AIs, in the toolbar, " + action + '.');
}

QString DefaultsBack::title() const
{
    QSet<QString> providers;
    for (const KeyHealth::Return &offer : returns)
        providers.insert(ModelShelf::providerName(offer.usual.provider));
    return providers.size() == 1 ? *providers.begin() + " is available again" : "Your default models are available again";
}

QString DefaultsBack::advice() const
{
    QStringList sentences;
    for (const auto &[usual, backup] : returns)
        sentences.append(named(usual) + ", your usual default for " + thingsMade(usual.category) + ", can be used again; " + named(backup) +
            " has been the default in its place.");
    sentences.append(returns.size() == 1 ? "Switch back, or keep the backup as your new default?"
                                         : "Switch back to them, or keep the backups as your new defaults?");
    return sentences.join(' ');
}

QString DefaultsBack::switching() const
{
    return returns.size() == 1 ? "Switch Back to " + returns.first().usual.name : "Switch Back";
}

QString DefaultsBack::keeping() const
{
    return returns.size() == 1 ? "Keep " + returns.first().backup.name + " as Default" : "Keep the Backups as Defaults";
}
