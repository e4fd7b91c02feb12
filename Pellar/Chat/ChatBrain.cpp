#include "Chat/ChatBrain.h"

#include "Platform/Failure.h"
#include "Providers/Providers.h"

#include <QPointer>

ChatBrain::ChatBrain(const ChatKind &kind, const ChatSpeakers &speakers, const std::shared_ptr<LiveChat> &live, KeyHealth &health) :
    kind_(kind), speakers_(speakers), live_(live), health_(health), model_(model())
{
    if (model_)
        standIn_ = health_.standIn(*model_);
    // The card goes when what it tells isn't true any more, as when the user has replaced the key, or taken a backup in another chat.
    const auto look = [this] {
        if (!keyBlock() || blocked({}, {}))
            return;
        set_keyBlock({});
        emit givesBack({});
    };
    // Later than in this call: the user may just be taking the backup here.
    connect(&health_, &KeyHealth::troublesChanged, this, look, Qt::QueuedConnection);
    connect(&health_, &KeyHealth::unreachableChanged, this, look, Qt::QueuedConnection);
    connect(&health_, &KeyHealth::standInsChanged, this, look, Qt::QueuedConnection);
    connect(&health_, &KeyHealth::displacedChanged, this, look, Qt::QueuedConnection);
}

std::optional<Model> ChatBrain::model() const
{
    if (const auto *chat = std::get_if<AgentsMainChat>(&kind_))
        return chat->agent.brain();
    if (const auto live = std::dynamic_pointer_cast<LiveSession>(live_))
        return live->session()->model;
    if (const auto *chat = std::get_if<SavedChat>(&kind_))
        return Providers::model(chat->info.providerName + '/' + chat->info.model);
    if (const auto *chat = std::get_if<NewAgentChat>(&kind_))
        return chat->agent.brain();
    if (const auto *chat = std::get_if<NewModelChat>(&kind_))
        return chat->model;
    const Agent *lead = speakers_.leader();
    return lead ? lead->brain() : std::nullopt;
}

bool ChatBrain::lets(const ChatMessage &message)
{
    const auto &[text, files, at] = message;
    set_keyBlock(blocked(text, files));
    const QList<KeyHealth::Return> returns = keyBlock() ? QList<KeyHealth::Return>() : health_.returns();
    set_defaultsBack(returns.isEmpty() ? std::nullopt : std::optional(DefaultsBack{.words = text, .files = files, .returns = returns}));
    return !keyBlock() && !defaultsBack();
}

// What keeps the chat's model, or the user's defaults for other things, from answering. An agent's main chat goes on with another model
// when its own has changed or is stood in for; any other chat stays with the one that it began with.
std::optional<KeyBlock> ChatBrain::blocked(const QString &text, const QStringList &files)
{
    KeyBlock block{.words = text, .files = files};
    const ChatDescription chat = ChatDescription::of(kind_);
    if (chat.isShared) {
        block.rows = KeyBlock::rowsFor(speakers_.agents.values(), health_);
    } else if (const std::optional<Model> model = this->model()) {
        const bool isSaved = std::holds_alternative<SavedChat>(kind_),
                   canChange = std::holds_alternative<AgentsMainChat>(kind_) || (!live_ && !isSaved);
        const std::optional<Model> standIn = canChange ? health_.standIn(*model) : standIn_;
        if (canChange && (model != model_ || standIn != standIn_)) {
            model_ = model;
            standIn_ = standIn;
            emit changed();
        }
        const QStringList agents = chat.agent.isEmpty() || isSaved ? QStringList() : QStringList{chat.partner};
        if (const std::optional<KeyBlock::Row> row = KeyBlock::rowFor(*model, agents, canChange, health_))
            block.rows.append(*row);
    }
    block.rows += KeyBlock::rowsForDefaults(health_);
    return block.rows.isEmpty() ? std::nullopt : std::optional(block);
}

void ChatBrain::useBackup(const BlockedModel &blocked)
{
    if (!keyBlock() || !blocked.backup)
        return;
    const KeyBlock held = *keyBlock();
    try {
        if (blocked.category != ModelCategory::Text)
            health_.makeDefault(*blocked.backup);
        else if (const std::optional<Model> model = Providers::model(blocked.model))
            health_.use(*blocked.backup, *model);
        else
            return;
    } catch (const Failure &failure) {
        emit failed(failure.message());
        return;
    }
    set_keyBlock(this->blocked(held.words, held.files));
    if (!keyBlock())
        emit goesOn();
}

void ChatBrain::closeKeyBlock()
{
    if (!keyBlock())
        return;
    const KeyBlock held = *keyBlock();
    set_keyBlock({});
    if (held.isBlocking()) {
        emit givesBack({});
        return;
    }
    health_.putOffDefaults();
    emit goesOn();
}

void ChatBrain::settleDefaults(bool switchesBack)
{
    if (!defaultsBack())
        return;
    const DefaultsBack held = *defaultsBack();
    set_defaultsBack({});
    try {
        for (const KeyHealth::Return &offer : held.returns)
            health_.settle(offer, switchesBack);
    } catch (const Failure &failure) {
        emit givesBack(failure.message());
        return;
    }
    emit goesOn();
}

void ChatBrain::lookIntoFailure()
{
    if (keyBlock())
        return;
    QList<std::optional<Model>> models;
    if (ChatDescription::of(kind_).isShared)
        std::ranges::transform(speakers_.agents, std::back_inserter(models), &Agent::brain);
    else
        models.append(model());
    QMap<QString, Model> asked; // one for each key
    for (const std::optional<Model> &model : models) {
        const Provider *provider = model ? Providers::named(model->provider) : nullptr;
        if (provider && !provider->keyName().isEmpty())
            asked[provider->keyName()] = *model;
    }
    for (const auto &[key, model] : asked.asKeyValueRange())
        health_.lookInto(model, [brain = QPointer(this), key = key] {
            if (brain && brain->health_.isInTrouble(key) && !brain->keyBlock() && !brain->isBusy_)
                brain->set_keyBlock(brain->blocked({}, {}));
        });
}
