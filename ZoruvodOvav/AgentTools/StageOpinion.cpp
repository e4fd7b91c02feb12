#include "AgentTools/StageOpinion.h"

#include "Creations/SecondOpinion.h"
#include "Platform/Failure.h"
#include "Providers/Providers.h"

static std::optional<Model> reviewerFor(const std::optional<Model> &model)
{
    static const QMap<QString, QString> reviewers{
        {"anthropic", "openai/gpt-6-luna"},
        {"openai", "anthropic/claude-sonnet-5-5"},
        {"google", "anthropic/claude-sonnet-5-5"},
    };
    const QString reviewer = model ? reviewers.value(model->provider) : "";
    return reviewer.isEmpty() ? std::nullopt : Providers::model(reviewer);
}

static std::optional<QString> keyFor(const Model &model, const ToolContext &context)
{
    try {
        return context.apiKey ? std::optional(context.apiKey(model)) : std::nullopt;
    } catch (const Failure &) {
        return {};
    }
}

StageOpinion StageOpinion::on(
    const Blueprint::Stage &stage, const Creation &creation, const Blueprint &blueprint, const ToolContext &context)
{
    const std::optional<Model> reviewer = reviewerFor(context.model);
    if (!reviewer || context.permissions->denies("Opinion", reviewer->id))
        return {};
    const SecondOpinion::Material material = SecondOpinion::material(stage, creation, blueprint, creation.opinions.value(stage.name));
    context.report({AgentEvent::Status{"Asking " + reviewer->name + " for a second opinion…"}});
    try {
        QString reply;
        if (context.askReviewer) {
            reply = context.askReviewer(material, *reviewer);
        } else if (const std::optional<QString> key = keyFor(*reviewer, context)) {
            reply = SecondOpinion::ask(material, *reviewer, *key, context);
        } else {
            const Provider *provider = Providers::named(reviewer->provider);
            return {.whyNot = "there's no key for " + (provider ? provider->keyName() : reviewer->provider) + ", whose " + reviewer->name +
                    " would give it."};
        }
        return {.reviewer = reviewer, .notes = SecondOpinion::notes(reply)};
    } catch (const Failure &failure) {
        return {.whyNot = failure.message()};
    }
}
