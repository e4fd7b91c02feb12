#include "Sessions/Judgements/ApprovalReasons.h"

#include "Platform/Failure.h"
#include "Platform/Text.h"
#include "Providers/Providers.h"
#include "Sessions/Judgements/ModelQuestion.h"

#include <QRegularExpression>

static const char instructions[] =
    R"(You write a short note for a busy person who manages several AI agents at once and hasn't been following this one. An agent has stopped and is waiting for their permission before it does something. Say why it needs to: what it's working on, and what this step is for.

One or two plain sentences, under 40 words. Begin with what the step is for, not with "The agent". Don't repeat the command or the path (they can see it), don't say that it's waiting or needs permission (they know), don't say whether to allow it, and add nothing the chat doesn't support. If the chat doesn't say why, say what the agent was asked to do. Reply with the note alone.)";

std::optional<Model> ApprovalReasons::writer(const std::optional<Model> &own, const KeyFor &apiKey, const QString &models)
{
    const auto isUsable = [&](const Model &model) {
        try {
            apiKey(model);
            return !model.isPlaceholder();
        } catch (const Failure &) {
            return false;
        }
    };
    const auto economic = AddedModels::choice(ModelCategory::Text, ModelQuality::Economic, Providers::model, models);
    if (economic && economic->isAsWanted && isUsable(economic->model))
        return economic->model;
    return own && isUsable(*own) ? own : std::nullopt;
}

std::optional<QString> ApprovalReasons::reason(
    const ApprovalRequest &request, const ApprovalChat &chat, const Asker &asker, const KeyFor &apiKey)
{
    const std::optional<Model> model = writer(asker.model, apiKey);
    if (!model)
        return {};
    const ModelQuestion question{
        .instructions = instructions, .text = prompt(request, chat), .kind = "reason", .agent = asker.agent, .session = asker.session};
    try {
        return tidy(question.put(*model, apiKey(*model)));
    } catch (const Failure &) {
        return {};
    }
}

QString ApprovalReasons::prompt(const ApprovalRequest &request, const ApprovalChat &chat)
{
    return chat.inWords() + "What the agent is waiting for permission to do:\n\n" +
        (request.offer ? "To add the model " + request.offer->model.name + " to the user's models, because: " + request.offer->why
                       : request.question + " Tool: " + request.tool + ". " + Text::first(request.subject, 600));
}

QString ApprovalReasons::tidy(const QString &answer)
{
    constexpr int most = 280; // characters
    QString note = answer.simplified();
    for (const auto &[first, last] : {std::pair(u'"', u'"'), std::pair(u'“', u'”')})
        if (note.size() >= 2 && note.startsWith(first) && note.endsWith(last))
            note = note.mid(1, note.size() - 2);
    if (!Text::isLongerThan(note, most))
        return note;
    static const QRegularExpression sentenceEnd("[.!?]");
    const QString head = Text::first(note, most);
    if (const qsizetype end = head.lastIndexOf(sentenceEnd); end >= 0)
        return head.left(end + 1);
    return head.left(head.lastIndexOf(' ')) + "…";
}
