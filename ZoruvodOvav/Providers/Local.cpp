#include "Providers/Local.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wait.h"
#include "Platform/Wording.h"
#include "Providers/KeptConversation.h"

#include <QRegularExpression>
#include <QUuid>

using namespace std::chrono_literals;

static const QString toolSentence = "I'm a placeholder, not a model, but I can ask for a tool.";

static const QString thinking = "The user wants to see what thinking looks like. No model is running, so there's nothing to work out: this "
                                "is made-up text, in two paragraphs, so that an interface has something to show.\n\n"
                                "A real model's thinking is a summary of its reasoning: what it noticed, what it tried, what it decided.";

static const QString longReply = R"(## A long placeholder reply

No model wrote this. It's here so a layout can be tried with more than a line:

- a list item, with `inline code` in it;
- a second, long enough to wrap onto another line in a narrow window, so the wrapping can be seen as well as the bullet;
- a third.

```cpp
auto local = Providers::models() | std::views::filter(&Model::isLocal);
```

A closing paragraph. Local models aren't in the harness yet; when they are, they'll answer here.)";

static QString plainReply(const QString &prompt, qsizetype words, qsizetype files)
{
    return "This is a placeholder reply: no model ran, on this " MACHINE " or anywhere else. You wrote " + Text::counted(words, "word") +
        ": “" + Text::first(prompt, 200) + "”." + (files > 0 ? " With it came " + Text::counted(files, "file") + '.' : QString());
}

static std::optional<TranscriptEntry> shown(const Json &item)
{
    using Role = TranscriptEntry::Role;
    const QString text = JsonObject::text(item, "text").value_or(""), role = JsonObject::text(item, "role").value_or("");
    if (text.isEmpty())
        return {};
    if (role == "user")
        return TranscriptEntry{.role = Role::User, .text = text};
    return role == "model" ? std::optional(TranscriptEntry{.role = Role::Model, .text = text}) : std::nullopt;
}

namespace {

class PlaceholderConversation : public KeptConversation {
public:
    PlaceholderConversation(const QList<ToolDefinition> &tools, const QList<Json> &history) : KeptConversation(history, shown)
    {
        for (const ToolDefinition &tool : tools)
            tools_.insert(tool.name);
    }

    ProviderReply send(const QString &prompt, const QList<Attachment> &attachments, const OnUpdate &onUpdate) override
    {
        static const QRegularExpression noLetter("\\P{L}+");
        append({Json{{"role", "user"}, {"text", prompt}}});
        const QStringList words = Text::words(prompt), keywords = prompt.toLower().split(noLetter);
        if (keywords.contains("fail"))
            return {.http = {.status = 503, .body = R"({"error": {"message": "The placeholder was asked to fail."}})"}};
        if (const std::optional<ToolCall> call = toolCall(prompt)) {
            stream<ProviderUpdate::Text>(toolSentence, 6ms, onUpdate);
            return finish(toolSentence, {*call});
        }
        if (keywords.contains("think"))
            stream<ProviderUpdate::Thinking>(thinking, 60ms, onUpdate);
        const bool isSlow = keywords.contains("slow");
        const QString reply = isSlow || keywords.contains("long") ? longReply : plainReply(prompt, words.size(), attachments.size());
        stream<ProviderUpdate::Text>(reply, isSlow ? 120ms : 6ms, onUpdate);
        return finish(reply);
    }

    ProviderReply send(const QList<ToolResult> &toolResults, const OnUpdate &onUpdate) override
    {
        Json results = Json::array();
        QStringList outputs;
        for (const ToolResult &result : toolResults) {
            results.push_back(Json{{"id", result.id}, {"output", Text::first(result.output, 2000)}});
            outputs.append(Text::first(result.output.trimmed(), 300));
        }
        append({Json{{"role", "tool_results"}, {"results", results}}});
        const QString reply = "The tool answered: " + outputs.join(" · ");
        stream<ProviderUpdate::Text>(reply, 6ms, onUpdate);
        return finish(reply);
    }

    void replaceHistory(qsizetype count, const QString &prompt, const QString &reply) override
    {
        replaceFirst(count, {Json{{"role", "user"}, {"text", prompt}}, Json{{"role", "model"}, {"text", reply}}});
    }

private:
    std::optional<ToolCall> toolCall(const QString &prompt) const
    {
        const auto call = [](const QString &tool, const Json &input) {
            const QString id = "call-" + QUuid::createUuid().toString(QUuid::WithoutBraces).left(8);
            return ToolCall{.id = id, .name = tool, .input = QString::fromUtf8(JsonText::compact(input))};
        };
        struct Request {
            QString word, tool;
            const char *key;
        };
        static const QList<Request> requests{
            {"read", "read_file", "path"}, {"view", "view_image", "path"}, {"run", "run_terminal_command", "command"}};
        const QString lower = prompt.toLower();
        const QStringList words = Text::words(prompt), lowerWords = Text::words(lower);
        for (const Request &request : requests) {
            const QStringList rest = words.mid(lowerWords.indexOf(request.word) + 1);
            if (lowerWords.contains(request.word) && !rest.isEmpty() && tools_.contains(request.tool))
                return call(request.tool, {{request.key, rest.join(' ')}});
        }
        if ((lower.contains("time") || lower.contains("date")) && tools_.contains("get_current_date_time"))
            return call("get_current_date_time", Json::object());
        return {};
    }

    // Word for word, so that the pieces together are the text.
    template <class Piece>
    static void stream(const QString &text, std::chrono::milliseconds pause, const OnUpdate &onUpdate)
    {
        bool isFirst = true;
        for (const QString &piece : text.split(' ')) {
            throwIfCancelled();
            onUpdate({Piece{std::exchange(isFirst, false) ? piece : ' ' + piece}});
            sleepFor(pause);
        }
    }

    ProviderReply finish(const QString &text, const QList<ToolCall> &calls = {})
    {
        const Usage usage{.input = written().size() / 4, .output = std::max<qint64>(1, Text::count(text) / 4)};
        Json reply = {{"role", "model"}, {"text", text}};
        for (const ToolCall &call : calls)
            reply["calls"].push_back(Json{{"id", call.id}, {"name", call.name}, {"input", call.input}});
        append({reply});
        return {.http = {.status = 200}, .text = text, .usage = usage, .toolCalls = calls};
    }

    QSet<QString> tools_;
};

}

const Model &Local::placeholder()
{
    static const Model model{
        .provider = "local", .id = "placeholder", .name = "Local placeholder (made-up replies)", .contextWindow = 32000};
    return model;
}

std::unique_ptr<ProviderConversation> Local::conversation(
    const QString &, const Model &, const QList<ToolDefinition> &tools, const QString &, const QList<Json> &history) const
{
    return std::make_unique<PlaceholderConversation>(tools, history);
}
