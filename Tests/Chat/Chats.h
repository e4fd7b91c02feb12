#pragma once

#include "Chat/Conversation.h"
#include "Platform/Preferences.h"
#include "Sessions/Sessions.h"

// Chats of an agent that talks with the placeholder. Another model's key can be turned down.
class Chats : public Sessions {
protected:
    Chats()
    {
        AddedModels::add({.provider = "local", .id = "placeholder", .name = "Placeholder", .quality = ModelQuality::Standard}, models);
        EXPECT_TRUE(eventually([&] { return vendorKeys.has("openai"); }));
    }
    ~Chats() override
    {
        for (const char *kept : {"keysPretendedInTrouble", "keysInTrouble", "providersUnreachable"})
            Preferences::shared().remove(kept);
    }

    std::unique_ptr<Conversation> chat(const Conversation::Kind &kind)
    {
        return within([&] { return std::make_unique<Conversation>(kind, Keys{{store}}, health); });
    }
    std::unique_ptr<Conversation> chat()
    {
        return chat(NewAgentChat{.agent = ada, .store = within([] { return SessionStore(); })});
    }

    static bool rests(const Conversation &chat)
    {
        return eventually([&] { return !chat.isBusy(); });
    }
    static QStringList lines(Conversation &chat)
    {
        QStringList lines;
        for (const ChatLine &line : chat.lines()->rows()) {
            const auto *entry = std::get_if<LiveItem>(&line.shown);
            lines.append(entry ? entry->text : '[' + std::get<ChatActivity>(line.shown).detail() + ']');
        }
        return lines;
    }

    const std::shared_ptr<KeyStore> store = std::make_shared<MemoryKeys>(QMap<QString, QString>{{"openai", "first"}});
    const QString models = workspace.filePath("models.json");
    VendorKeys vendorKeys{store, models};
    KeyHealth health{vendorKeys, models, workspace.filePath("standins.json")};
};
