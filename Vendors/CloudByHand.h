#pragma once

#include "CloudServer.h"
#include "Platform/Preferences.h"
#include "PlayedChat.h"

#include <QSocketNotifier>
#include <QTextStream>
#include <unistd.h>

// Pellar Cloud for trying the program by hand. It prints the letters that it would send and what it charges, and words that are typed play
// the payment page and what goes wrong. Its model says what the script tells it to.
class CloudByHand {
public:
    explicit CloudByHand(const QString &script) : chat_(script)
    {
        cloud_.onLetter = [](const CloudServer::Letter &letter) { say(letter.to + ", " + letter.about + ": " + letter.code); };
        cloud_.onCharge = [](const CloudServer::Charge &charge) { say("charged: " + charge.what + ' ' + charge.key); };
        cloud_.pace = std::chrono::milliseconds(50);
        Preferences::shared().set("address.pellar-cloud", cloud_.address().toString());
        QObject::connect(&typed_, &QSocketNotifier::activated, [this] { hear(); });
        say(help());
    }
    ~CloudByHand() { Preferences::shared().remove("address.pellar-cloud"); }

private:
    static void say(const QString &line) { QTextStream(stdout) << "Pellar Cloud: " << line << Qt::endl; }

    static QString help()
    {
        QStringList troubles;
        for (const auto trouble : allValues<CloudServer::Trouble>())
            troubles.append(nameOf(trouble));
        return "type pay or cancel for the payment page; picture SECONDS for how long one takes; later SECONDS to put its clock forward; "
               "or "
               "what happens to the next request, such as \"lost POST generations\" (" +
            troubles.join(", ") + "), and calm to forget that.";
    }

    void hear()
    {
        char bytes[1000];
        const ssize_t count = ::read(STDIN_FILENO, bytes, sizeof bytes);
        if (count <= 0)
            return typed_.setEnabled(false);
        for (const QString &line : QString::fromUtf8(bytes, count).split('\n', Qt::SkipEmptyParts))
            obey(line.section(' ', 0, 0), line.section(' ', 1));
    }

    void obey(const QString &word, const QString &rest)
    {
        const auto trouble = valueNamed<CloudServer::Trouble>(word);
        const std::chrono::seconds time(rest.toInt());
        if (word == "pay" || word == "cancel")
            say(QString::number(word == "pay" ? cloud_.pay() : cloud_.cancelPayment()) + " checkouts.");
        else if (word == "picture")
            cloud_.pictureTime = time;
        else if (word == "later")
            cloud_.pass(time);
        else if (word == "calm")
            cloud_.calm();
        else if (trouble)
            cloud_.upset(rest, *trouble);
        else
            say(help());
    }

    Json answer(const Json &agent, const QString &prompt) const
    {
        PlayedChat::Turn turn{.prompt = prompt};
        for (const Json &message : JsonObject::list(agent, "messages")) {
            const QString role = JsonObject::text(message, "role").value_or(""), text = JsonObject::text(message, "text").value_or("");
            if (role == "user")
                turn = {.prompt = text};
            else if (role == "tool")
                turn.results += text + '\n';
            else
                ++turn.answered;
        }
        Json said = chat_.said(JsonObject::list(agent, "definitions").empty() ? "asides" : "chat", turn);
        for (Json &call : said["calls"])
            call["arguments"] = call.value("input", Json::object());
        return said;
    }

    const PlayedChat chat_;
    CloudServer cloud_{
        CloudClient::Service::Production, [this](const Json &agent, const QString &prompt) { return answer(agent, prompt); }};
    QSocketNotifier typed_{STDIN_FILENO, QSocketNotifier::Read};
};
