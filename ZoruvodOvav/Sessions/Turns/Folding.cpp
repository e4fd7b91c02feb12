#include "Sessions/Turns/Folding.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Providers/VendorConversation.h"
#include "Records/Skills.h"
#include "Sessions/Saved/ActivityLog.h"
#include "Sessions/Saved/ToolSteps.h"
#include "Sessions/Turns/AgentLoop.h"
#include "Sessions/Turns/HarnessWords.h"
#include "Tools/Hooks.h"
#include "Tools/Tools.h"

static const QString summaryRequest =
    "Summarize our conversation so far. The summary will replace the conversation to make room, and we'll carry on from it, so include "
    "everything needed to continue:\n- what I want, and why;\n- decisions made, and their reasons;\n- facts found: files, commands, "
    "results, names and numbers;\n- what's been done, and what's left;\n- anything I asked you to remember.\nBe complete but brief, in "
    "short sections with \"-\" lists. Reply with the summary only, and don't use any tools.";

static const QString foldRequest =
    "(From the harness, not the user.) Summarize this chat so far, any earlier summary included. The summary will replace the older part "
    "of the chat to make room; the latest part stays after it, word for word, so what matters most is everything before that. Include "
    "what's needed to carry on as if nothing had been removed:\n- who the user is to you, and how they like to work with you;\n- what "
    "you've worked on together, in order, with dates where they're known;\n- decisions made, and their reasons;\n- facts found: files, "
    "commands, results, names and numbers;\n- what's under way, and what's left;\n- anything the user asked you to remember.\nBe complete "
    "but brief, in short sections with \"-\" lists. Reply with the summary only, and don't use any tools.";

static const QString memoryRequest =
    "(From the harness, not the user.) The older part of this chat is about to be folded into a summary to make room. A summary keeps the "
    "gist, not the details, so first save what should last: in your memory, what you've learned that isn't there yet; in LOG.md in your "
    "memory folder, a dated line for each piece of work finished or decision made since its last line. Then reply with one short line "
    "saying what you saved, or \"Nothing to save.\"";

namespace {

// Takes back what a pass added to the conversation, unless it is kept.
class Rewinding {
public:
    explicit Rewinding(ProviderConversation &conversation) : conversation_(conversation), count_(conversation.historyCount()) { }
    ~Rewinding()
    {
        if (!isKept)
            conversation_.rewind(count_);
    }
    bool isKept = false;

private:
    ProviderConversation &conversation_;
    const qsizetype count_;
};

}

// What a conversation takes up before anybody has said a word.
static qint64 baseTokens(const QString &instructions)
{
    qint64 characters = Text::count(instructions);
    for (const ToolDefinition &tool : Tools::definitions())
        characters += Text::count(tool.description) + Text::count(tool.inputSchema);
    return characters / 4;
}

Folding::Folding(HeldSession &chat, const ToolContext &context, const OnEvent &onEvent) : chat_(chat), context_(context)
{
    context_.report = onEvent;
}

OnEvent Folding::withoutSteps(const OnEvent &onEvent)
{
    return [onEvent](const AgentEvent &event) {
        if (std::holds_alternative<AgentEvent::Status>(event.what) || std::holds_alternative<AgentEvent::Notice>(event.what))
            onEvent(event);
    };
}

void Folding::run(const QString &reason)
{
    const HeldSession::State before = chat_.state();
    if (before.conversation->historyCount() == 0)
        return;
    const QMap<QString, QString> facts{{"reason", reason}, {"tokens", QString::number(before.saved.contextTokens)}};
    for (const QString &skill : Hooks::fire(HookEvent::Kind::SessionCompact, facts, context_).skills)
        runBeforeSummary(skill);
    if (chat_.isMainChat())
        keepWhatLasts();

    std::optional<Compaction::Mark> fold = chat_.isMainChat() ? MainChat::foldPoint(before.saved) : std::nullopt;
    context_.report({AgentEvent::Status{fold ? "Folding the older part of the chat" : "Summarizing the conversation"}});
    const ProviderReply summary = summarize(fold);
    putSummary(summary, fold);
    renewInstructions();
    chat_.save(context_.report);
    if (chat_.store)
        chat_.store->log().add("summarized", chat_.id, {{"contextTokensBefore", before.saved.contextTokens}, {"kept", fold.has_value()}});
    context_.report({AgentEvent::Notice{fold ? "The older part of this chat was folded into its summary; the latest part is as it was."
                                             : "The conversation was summarized to make room; the session carries on from the summary."}});
}

// A skill that a hook wants worked through while the whole conversation is still there.
void Folding::runBeforeSummary(const QString &name) const
{
    const std::optional<Skill> skill = context_.skills->skill(name);
    QString prompt;
    try {
        prompt = skill ? HarnessWords::loadedByHook(*skill, true) : QString();
    } catch (const Failure &) {
        // Its folder is gone, and so is the skill.
    }
    if (prompt.isEmpty())
        return context_.report({AgentEvent::Notice{"A hook names a skill the harness doesn't have: " + name + '.'}});
    context_.report({AgentEvent::ToolResult{.name = "Skill", .input = name, .summary = "Loaded by a hook", .succeeded = true}});
    Hooks::fire(HookEvent::Kind::SkillLoad, {{"skill", name}, {"by", "hook"}}, context_);

    const std::shared_ptr<ProviderConversation> conversation = chat_.state().conversation;
    Rewinding pass(*conversation);
    try {
        const ProviderReply reply = AgentLoop::run({.prompt = prompt}, *conversation, context_, context_.report).reply;
        pass.isKept = reply.http.isSuccess() && reply.toolCalls.isEmpty();
    } catch (const Failure &) {
        // As when the reply is no answer: the summary is made all the same.
    }
    if (!pass.isKept)
        context_.report({AgentEvent::Notice{"The " + name + " skill didn't finish before the summary."}});
}

// A summary keeps the gist alone: the agent first writes into its memory what should last.
void Folding::keepWhatLasts() const
{
    context_.report({AgentEvent::Status{"Saving what should last"}});
    const auto withoutText = [report = context_.report](const AgentEvent &event) {
        if (!std::holds_alternative<AgentEvent::Text>(event.what))
            report(event);
    };
    const std::shared_ptr<ProviderConversation> conversation = chat_.state().conversation;
    const Rewinding pass(*conversation);
    try {
        AgentLoop::run({.prompt = memoryRequest, .kind = "summary"}, *conversation, context_, withoutText);
    } catch (const Failure &) {
        // The summary is made all the same.
    }
}

// The last of the user's messages that has no more than half of the chat before it.
static std::optional<Compaction::Mark> middle(const HeldSession &chat)
{
    const HeldSession::State state = chat.state();
    const QList<Json> history = state.conversation->history();
    const double all = double(JsonText::compact(Json(history)).size());
    std::optional<Compaction::Mark> middle;
    qint64 before = 0, said = 0;
    for (qsizetype at = 0; at < history.size(); ++at) {
        const QList<TranscriptEntry> shown = chat.converse({}, {history[at]})->transcript();
        if (at > 0 && !shown.isEmpty() && shown.first().role == TranscriptEntry::Role::User) {
            const double share = double(before) / all;
            if (middle && share > 0.5)
                break;
            middle = {.history = at, .said = said, .tokens = qint64(share * double(state.saved.contextTokens))};
        }
        before += JsonText::compact(history[at]).size();
        said += shown.size();
    }
    return middle;
}

// A chat that has outgrown its model can't be read as a whole any more. Then its latest part stays out of it, and as it is.
ProviderReply Folding::summarize(std::optional<Compaction::Mark> &fold) const
{
    const HeldSession::State state = chat_.state();
    const auto ask = [&](ProviderConversation &conversation) {
        const Rewinding pass(conversation);
        return AgentLoop::ask(fold ? foldRequest : summaryRequest, {}, conversation, "summary", chat_.model, context_);
    };
    ProviderReply reply = ask(*state.conversation);
    const auto vendor = std::dynamic_pointer_cast<VendorConversation>(state.conversation);
    if (!reply.http.isSuccess() && vendor && vendor->wasTooLong()) {
        if (!fold)
            fold = middle(chat_);
        if (fold)
            reply = ask(*chat_.converse(state.saved.instructions, state.conversation->history().first(fold->history)));
    }
    if (!reply.http.isSuccess())
        throw Failure("The model didn't return a summary " + reply.whyFailed());
    if (!reply.toolCalls.isEmpty() || reply.text.isEmpty())
        throw Failure("The model didn't return a summary.");
    return reply;
}

// With a fold point only what lies before it gives way.
void Folding::putSummary(const ProviderReply &summary, const std::optional<Compaction::Mark> &fold)
{
    QStringList skills;
    for (const Skill &skill : context_.skills->loadedSkills()) {
        try {
            skills.append(Skills::content(skill));
        } catch (const Failure &) {
            // Its folder is gone; what the model made of it is in the summary.
        }
    }
    QString prompt = Compaction::summaryHeading + ("\n\n" + summary.text);
    if (!skills.isEmpty())
        prompt += "\n\n" + (Compaction::skillsHeading + ("\n\n" + skills.join("\n\n")));

    const std::optional<QDateTime> now = QDateTime::currentDateTimeUtc();
    chat_.change([&](HeldSession::State &state) {
        SavedSession &chat = state.saved;
        const qint64 size = summary.usage.output + (chat_.isMainChat() ? baseTokens(chat.instructions) : 0);
        const Compaction::Mark end{.history = state.conversation->historyCount(), .said = chat.times.size(), .tokens = chat.contextTokens};
        const Compaction::Mark point = fold.value_or(end);
        state.conversation->replaceHistory(point.history, prompt, Compaction::summaryReply);
        chat.times = QList{now, now} + chat.times.mid(point.said);
        // A main chat's record has them all. Elsewhere they are the only way to the versions that were kept of the user's files.
        const QList<ToolStep> latest = fold ? ToolSteps::kept(chat.steps, fold->said, 2) : QList<ToolStep>();
        chat.steps.removeIf([&](const ToolStep &step) { return fold && step.turn >= fold->said; });
        chat.steps = (chat_.isMainChat() ? QList<ToolStep>() : ToolSteps::summedUp(chat.steps)) + latest;
        chat.marks = fold ? Compaction::marks(chat.marks, point, size) : QList<Compaction::Mark>();
        chat.contextTokens = size + std::max<qint64>(chat.contextTokens - point.tokens, 0);
    });
}

void Folding::renewInstructions()
{
    if (!chat_.isMainChat())
        return;
    try {
        chat_.renewInstructions();
    } catch (const Failure &failure) {
        context_.report({AgentEvent::Notice{"The chat's instructions couldn't be written again: " + failure.message()}});
    }
}
