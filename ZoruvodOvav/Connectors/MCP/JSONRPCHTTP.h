#pragma once

#include "Connectors/MCP/JSONRPC.h"
#include "Web/HTTPSession.h"

// To a server at an address: each message is posted by itself. `session` has to outlive it.
class JSONRPCHTTP : public JSONRPCTransport {
public:
    JSONRPCHTTP(const QUrl &url, HTTPSession &session) : url_(url), session_(session) { }

    Json request(const QString &method, const Json &parameters, std::chrono::milliseconds timeout) override;
    void notify(const QString &method, const Json &parameters) override;
    // No message leaves from then on. A session may still have a way to a server that the user has taken off the list.
    void end() override;
    void stop() override { end(); }
    bool hasEnded() const override;

    // Goes with each message from the next one on; without a value it doesn't any more.
    void setHeader(const QString &name, const std::optional<QString> &value);

private:
    void takeBack(const QString &method, qint64 id);
    Json post(const Json &message, std::chrono::milliseconds timeout);

    const QUrl url_;
    HTTPSession &session_;
    mutable std::mutex mutex_; // guards what follows
    qint64 lastID_ = 0;
    HTTPHeaders headers_;
    bool isForgotten_ = false; // the server no longer knows the session that it gave us
    bool isOver_ = false;
};
