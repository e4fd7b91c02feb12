#pragma once

#include "LocalServer.h"
#include "Platform/Preferences.h"

// A vendor whose API is played by a local server. It accepts one key, and repeats any other in its refusal.
class PlayedVendor {
public:
    PlayedVendor(const QString &provider, const QString &key, const std::function<void()> &beforeAnswer = {}) :
        provider_(provider), server_([this, key, beforeAnswer](const auto &request, auto &client) {
            if (beforeAnswer)
                beforeAnswer();
            const QString given = request.headers.value("x-api-key", request.headers.value("authorization")).section(' ', -1);
            if (isDown)
                client.reply(501);
            else if (given == key)
                client.reply(200, R"({"data":[{"id":"new-model","max_input_tokens":200000}]})");
            else
                client.reply(401, R"({"error":{"message":"Incorrect API key: )" + given.toUtf8() + R"("}})");
        })
    {
        Preferences::shared().set("address." + provider_, server_.origin());
    }
    ~PlayedVendor() { Preferences::shared().remove("address." + provider_); }

    qsizetype asked() const { return server_.requests().size(); }

    std::atomic<bool> isDown = false;

private:
    const QString provider_;
    const LocalServer server_;
};
