#include "Chat/Conversation.h"
#include "Platform/Failure.h"
#include "Providers/Providers.h"

#include <QPointer>

// What keeps the chat's model, or the user's defaults for other things, from answering. An agent's main chat goes on with another model
// when its own has changed or is stood in for; any other chat stays with the one that it began with.
std::optional<KeyBlock> Conversation::blocked(const QString &text, const QStringList &files)
{
    KeyBlock block{.words = text, .files = files};
    if (description_.isShared) {
        block.rows = KeyBlock::rowsFor(speakers_.agents.values(), health_);
    } else if (const std::optional<Model> model = ownModel()) {
        const bool isMain = as<AgentsMainChat>(), canChange = isMain || (!chat_ && !as<SavedChat>());
        if (canChange) {
            const std::optional<Model> standIn = health_.standIn(*model);
            isStale_ |= isMain && (model != model_ || standIn != standIn_);
            model_ = model;
            standIn_ = standIn;
        }
        const QStringList agents = description_.agent.isEmpty() || as<SavedChat>() ? QStringList() : QStringList{partner()};
        if (const std::optional<KeyBlock::Row> row = KeyBlock::rowFor(*model, agents, canChange, health_))
            block.rows.append(*row);
    }
    block.rows += KeyBlock::rowsForDefaults(health_);
    return block.rows.isEmpty() ? std::nullopt : std::optional(block);
}

// What a card has held back goes on its way, if it held anything.
void Conversation::sendHeld()
{
    if (message_.isHere())
        send({});
}

void Conversation::useBackup(const BlockedModel &blocked)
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
        trouble_ = failure.message();
        return update();
    }
    set_keyBlock(this->blocked(held.words, held.files));
    if (!keyBlock())
        sendHeld();
}

void Conversation::closeKeyBlock()
{
    if (!keyBlock())
        return;
    const KeyBlock held = *keyBlock();
    set_keyBlock({});
    if (held.isBlocking())
        return message_.giveBack();
    health_.putOffDefaults();
    sendHeld();
}

void Conversation::settleDefaults(bool switchesBack)
{
    if (!defaultsBack())
        return;
    const DefaultsBack held = *defaultsBack();
    set_defaultsBack({});
    try {
        for (const KeyHealth::Return &offer : held.returns)
            health_.settle(offer, switchesBack);
    } catch (const Failure &failure) {
        return message_.giveBack(failure.message());
    }
    sendHeld();
}

void Conversation::lookIntoFailure()
{
    if (keyBlock())
        return;
    QList<std::optional<Model>> models;
    if (description_.isShared)
        std::ranges::transform(speakers_.agents, std::back_inserter(models), &Agent::brain);
    else
        models.append(ownModel());
    QMap<QString, Model> asked; // one for each key
    for (const std::optional<Model> &model : models) {
        const Provider *provider = model ? Providers::named(model->provider) : nullptr;
        if (provider && !provider->keyName().isEmpty())
            asked[provider->keyName()] = *model;
    }
    for (const auto &[key, model] : asked.asKeyValueRange())
        health_.lookInto(model, [chat = QPointer(this), key = key] {
            if (chat && chat->health_.isInTrouble(key) && !chat->keyBlock() && !chat->isBusy())
                chat->set_keyBlock(chat->blocked({}, {}));
        });
}
