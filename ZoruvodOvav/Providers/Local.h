#pragma once

#include "Providers/Provider.h"

// Models that run on this computer. So far there is only a placeholder: it runs none, and answers from fixed texts and a few
// words of the prompt, so that everything around a model can be tried without a key or a network:
//   "fail"                       a refused request
//   "think"                      streamed thinking before the reply
//   "long", "slow"               a long formatted reply, and the same slowly
//   "read …", "view …", "run …"  a call of the tool that does so, when the agent has it; "time" and "date" ask for the clock
class Local : public Provider {
public:
    static const Model &placeholder();

    QString name() const override { return "local"; }
    QString keyName() const override { return {}; }
    bool isLocal() const override { return true; }
    QList<Model> models() const override { return {placeholder()}; }
    std::unique_ptr<ProviderConversation> conversation(const QString &apiKey, const Model &model, const QList<ToolDefinition> &tools,
        const QString &instructions, const QList<Json> &history = {}) const override;
};
