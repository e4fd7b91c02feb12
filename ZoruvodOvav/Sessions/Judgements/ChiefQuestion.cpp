#include "Sessions/Judgements/ChiefQuestion.h"

#include "Platform/Failure.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"
#include "Records/Agent.h"
#include "Sessions/Judgements/ModelQuestion.h"

#include <algorithm>

QString ChiefQuestion::wanted(const ApprovalRequest &request)
{
    constexpr int most = 4000; // characters of the preview
    QString text = "What's wanted" + Text::following(", by ", request.agent) + ": " + request.question + '\n' + request.tool + '(' +
        request.subject + ')';
    if (request.preview)
        text += "\n\n" + Text::first(*request.preview, most);
    if (request.preview && Text::isLongerThan(*request.preview, most))
        text += "\n(" + Text::counted(Text::count(*request.preview) - most, "more character") + " not shown)";
    return text;
}

QString ChiefQuestion::instructions() const
{
    return role + "\n\nAnswer with one line, starting with one of these words:\n- APPROVE, " + approves + "\n- REFUSE: and why, " +
        refuses +
        "\n- ASK: and why, when it's the user's own to decide: it can't be undone and matters, it speaks for the user to someone outside "
        "in a way they haven't asked for, it costs real money, or you can't tell what it would do.\n\nNever approve reading keys or "
        "other secrets, installing software, changing the " MACHINE "'s settings, or deleting anything that isn't the workspace's own: "
        "those are ASK. When in doubt, ASK. Say nothing but the line.";
}

RoutineJudgement ChiefQuestion::put(const std::function<QString(const Model &)> &apiKey) const
{
    const auto forUser = [](const QString &reason) { return RoutineJudgement{.reason = reason}; };
    const QString nobody = "There's no Chief of Staff to decide it.";
    const QList<Agent> agents = Agents::discover().agents;
    const auto chief = std::ranges::find_if(agents, &Agent::isChiefOfStaff);
    const std::optional<Model> model = chief == agents.end() ? std::nullopt : chief->thinksWith();
    if (!model || model->isPlaceholder())
        return forUser(nobody);
    QString key;
    try {
        key = apiKey(*model);
    } catch (const Failure &) {
        return forUser(nobody);
    }
    const ModelQuestion question{.instructions = instructions(), .text = text, .kind = "approval", .agent = chief->handle};
    try {
        return RoutineJudgement::read(question.put(*model, key));
    } catch (const Failure &) {
        return forUser("The Chief of Staff couldn't be asked.");
    }
}
