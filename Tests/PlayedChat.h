#pragma once

#include "LocalServer.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Wait.h"

#include <QRegularExpression>
#include <QUuid>

// A model that says and calls what a file tells it to, over the protocol of Anthropic's. The file is read anew for each request, so it can
// be written while the program runs:
//   {"chat": [{"when": "fox", "answers": [
//       {"text": "I'll note it.", "calls": [{"name": "write_file", "input": {"path": "fox.md", "content": "Red"}}]},
//       "It's in «Wrote (\\S+)»."]}]}
// The first entry whose "when" stands in what the user has written holds; one without "when" holds for everything. Its answers come one
// after the other, the next after each round of tool calls. In their texts «…» is a pattern, in whose place stands what its first group
// finds in what the tools have answered. "seconds" is how long an answer takes. What is asked beside the chat, such as for a title, is
// answered by the entries of "asides".
class PlayedChat {
public:
    explicit PlayedChat(const QString &file) : file_(file) { }

    void answer(const LocalServer::Request &request, LocalServer::Client &client) const
    {
        const Json asked = JsonText::read(request.body).value_or(Json());
        const Turn turn = lastTurn(JsonObject::list(asked, "messages"));
        const Json &tools = JsonObject::list(asked, "tools");
        const bool isChat = std::ranges::any_of(tools, [](const Json &tool) { return tool.contains("input_schema"); });
        send(said(isChat ? "chat" : "asides", turn), client);
    }

    // For models that speak another protocol: what is said and called in this place of a chat.
    struct Turn {
        QString prompt;
        size_t answered = 0; // by the model since then
        QString results;
    };
    Json said(const char *list, const Turn &turn) const
    {
        Json answer = chosen(list, turn);
        fill(answer, turn.results);
        return answer.is_string() ? Json{{"text", answer}} : answer;
    }

private:
    static QString textOf(const Json &content)
    {
        if (content.is_string())
            return content.get<QString>();
        QStringList texts;
        for (const Json &block : content)
            texts.append(JsonObject::text(block, "text").value_or(""));
        return texts.join('\n');
    }

    static Turn lastTurn(const Json &messages)
    {
        Turn turn;
        for (const Json &message : messages) {
            const Json *content = JsonObject::member(message, "content");
            if (!content)
                continue;
            if (JsonObject::text(message, "role") == "assistant") {
                ++turn.answered;
                continue;
            }
            QString results;
            if (content->is_array())
                for (const Json &block : *content)
                    if (block.contains("tool_use_id"))
                        results += textOf(block.value("content", Json())) + '\n';
            if (results.isEmpty())
                turn = {.prompt = textOf(*content)};
            turn.results += results;
        }
        return turn;
    }

    Json chosen(const char *list, const Turn &turn) const
    {
        const Json script = JsonText::read(Files::read(file_).value_or("{}")).value_or(Json());
        if (!script.is_object())
            return QString("(" + file_ + " isn't JSON.)");
        for (const Json &entry : JsonObject::list(script, list)) {
            if (!turn.prompt.contains(JsonObject::text(entry, "when").value_or(""), Qt::CaseInsensitive))
                continue;
            const Json &answers = JsonObject::list(entry, "answers");
            return turn.answered < answers.size() ? answers[turn.answered] : Json("That's all.");
        }
        return "Noted.";
    }

    static void fill(Json &value, const QString &results)
    {
        if (value.is_structured())
            for (Json &part : value)
                fill(part, results);
        if (!value.is_string())
            return;
        static const QRegularExpression gap("«(.+?)»");
        QString text = value.get<QString>();
        for (QRegularExpressionMatch found = gap.match(text); found.hasMatch(); found = gap.match(text))
            text.replace(found.capturedStart(), found.capturedLength(), QRegularExpression(found.captured(1)).match(results).captured(1));
        value = text;
    }

    static void send(const Json &answer, LocalServer::Client &client)
    {
        const auto event = [&](const Json &event) { client.sendPiece("data: " + JsonText::ordered(event) + "\n\n"); };
        const auto block = [&](int index, const Json &start, const QList<Json> &deltas, std::chrono::duration<double> pause) {
            event({{"type", "content_block_start"}, {"index", index}, {"content_block", start}});
            for (const Json &delta : deltas) {
                std::this_thread::sleep_for(pause);
                event({{"type", "content_block_delta"}, {"index", index}, {"delta", delta}});
            }
            event({{"type", "content_block_stop"}, {"index", index}});
        };
        QList<Json> words;
        static const QRegularExpression word("\\S*\\s*");
        for (const auto &found : word.globalMatch(JsonObject::text(answer, "text").value_or("")))
            if (found.capturedLength() > 0)
                words.append(Json{{"type", "text_delta"}, {"text", found.captured()}});
        const std::chrono::duration<double> time(JsonObject::number(answer, "seconds").value_or(0));
        const Json &calls = JsonObject::list(answer, "calls");

        client.beginStream();
        event({{"type", "message_start"}, {"message", {{"role", "assistant"}, {"usage", {{"input_tokens", 1000}, {"output_tokens", 1}}}}}});
        int index = 0;
        if (words.isEmpty())
            std::this_thread::sleep_for(time);
        else
            block(index++, {{"type", "text"}, {"text", ""}}, words, time / words.size());
        for (const Json &call : calls)
            block(index++,
                {{"type", "tool_use"}, {"id", QUuid::createUuid().toString(QUuid::Id128)}, {"name", call.value("name", "")},
                    {"input", Json::object()}},
                {Json{{"type", "input_json_delta"}, {"partial_json", call.value("input", Json::object()).dump()}}}, {});
        event({{"type", "message_delta"}, {"delta", {{"stop_reason", calls.empty() ? "end_turn" : "tool_use"}}},
            {"usage", {{"output_tokens", 10 * (words.size() + calls.size())}}}});
        event({{"type", "message_stop"}});
        client.endStream();
    }

    const QString file_;
};
