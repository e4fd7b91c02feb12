#pragma once

#include <QMap>
#include <QSet>
#include <QString>
#include <memory>
#include <optional>
#include <sys/types.h>

// A program that keeps running, such as the server of something that was made. It is started from a command line and leads a
// process group of its own; its output is gathered in the background. Letting go of a `Program` doesn't stop it.
class Program {
public:
    struct State {
        std::optional<pid_t> processID{}; // stays when it has ended
        QString output{}; // its output and errors as they came, the last 200,000 characters
        std::optional<QString> ended{}; // why it ended
    };

    Program();

    // Returns as soon as the shell runs. Once for each `Program`. Fails when it can't be started.
    void start(const QString &line, const QString &folder, const QMap<QString, QString> &environment);

    // Asks it to end, and kills it 2 s later. Returns at once.
    void stop();

    State state() const;

    // Whether a program can listen on a TCP port of this computer. On one whose last connections are still closing, most can, but not all.
    static bool isFree(int port, bool mayBeClosing = true);

    // The compiler's errors in a build's output, or its end when there are none; at most `limit` characters.
    static QString problems(const QString &output, qsizetype limit);

private:
    struct Run;
    std::shared_ptr<Run> run_; // held by the thread that reads the output too
};
