#pragma once

#include "Connectors/MCP/JSONRPC.h"

// To a server that is a program of this computer: each message is a line of its standard input or output. Letting go of it asks the program
// to end.
class JSONRPCProcess : public JSONRPCTransport {
public:
    JSONRPCProcess();
    ~JSONRPCProcess() override { end(); }

    // Runs the command line, and returns as soon as the shell does so. Once. Fails when that can't be started. The program gets the
    // variables and a few that every program needs. It ends with the folder, as `RunningWork`.
    void start(const QString &line, const QMap<QString, QString> &environment, const QString &folder);

    Json request(const QString &method, const Json &parameters, std::chrono::milliseconds timeout) override;
    void notify(const QString &method, const Json &parameters) override;
    void end() override;
    void stop() override;
    bool hasEnded() const override;

    // Asks all of them to end, and returns at once.
    static void stopAll();

private:
    struct Run;
    const std::shared_ptr<Run> run_; // held by the thread that reads the output too
};
