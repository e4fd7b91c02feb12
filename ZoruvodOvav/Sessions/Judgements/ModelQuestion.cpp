#include "Sessions/Judgements/ModelQuestion.h"

#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Providers/Providers.h"
#include "Sessions/Turns/AgentLoop.h"

QString ModelQuestion::put(const Model &model, const QString &apiKey) const
{
    const Provider *provider = Providers::named(model.provider);
    if (!provider)
        throw Failure(model.name + " couldn't be asked: nobody offers it.");
    ToolContext context;
    context.agent.handle = agent;
    context.session = session;
    context.usage = UsageRecord::current();
    const std::unique_ptr<ProviderConversation> conversation = provider->conversation(apiKey, model, {}, instructions);
    const AgentLoop::Turn turn{.prompt = text, .maxRounds = 0, .kind = kind, .model = model};
    const ProviderReply reply = AgentLoop::run(turn, *conversation, context, [](const AgentEvent &) {}).reply;
    if (!reply.http.isSuccess())
        throw Failure(model.name + " couldn't be asked " + reply.whyFailed());
    return reply.text;
}
