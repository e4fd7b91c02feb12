#pragma once

#include "Platform/Descriptor.h"
#include "Platform/Wait.h"

#include <QMap>
#include <QStringList>
#include <functional>
#include <memory>

// A program to start, with its arguments as a list: no shell reads them.
struct ProgramCommand {
    QString program{}; // a path, or a name that is looked for along the search path
    QStringList arguments{};
    QString folder{}; // this program's own when empty
    QMap<QString, QString> environment{}; // added to this program's own
    QByteArray input{}; // what it reads before its input ends
    bool mergesErrors = false; // errors come in the stream of the output, in the order in which both were written
    bool leavesWindows = false; // what has windows on the user's screen stays open when the rest is ended
};

// How a program ended.
struct ProgramEnd {
    bool bySignal = false;
    int number = 0; // the exit status, or the signal's

    // "exit status 1" or "signal 9"
    QString words() const { return (bySignal ? "signal " : "exit status ") + QString::number(number); }
};

// A running child program. It leads a session and so a process group of its own: a signal reaches all that it started.
// For one that is only run to its end, see Platform/Programs/Programs.h.
class ChildProgram {
public:
    enum class Input { Given, Kept }; // what the command gives, or a pipe that stays open for `write`
    enum class Stream { Output, Errors };
    using Take = std::function<void(Stream, QByteArrayView)>;

    // Returns as soon as the program runs. Fails when it can't be started.
    explicit ChildProgram(const ProgramCommand &command, Input input = Input::Given);
    ChildProgram(const ChildProgram &) = delete;
    // Kills what still runs.
    ~ChildProgram();

    // Kills every running child program with all that it started. For the end of the application: returns at once.
    static void killAll();

    pid_t id() const { return id_; }

    // Hands over what the program writes, until it has ended and its output too (true), or until the time is up (false).
    // Ends with `Cancelled` when the work is stopped. One thread at a time.
    bool follow(const Take &take, std::optional<BootClock::time_point> limit = {}, std::stop_token stop = WorkContext::current().stop);

    // For a kept input, from any thread. Returns at once: what is written goes out in order while somebody follows the program.
    // Fails when it doesn't read any more.
    void write(const QByteArray &bytes);
    // Follows the program until it has read all that was written to it. False when it has ended instead.
    bool feed(const Take &take);
    // The input ends after what was written.
    void endInput();

    // Asks the whole group to end, and kills it when its output still hasn't ended after the time of `grace`.
    void stop(const Take &take, std::chrono::milliseconds grace);

    // Waits for the program's end. Only then may the system give its number to another one.
    ProgramEnd end();

    // To the whole group, from any thread. Does nothing once `end` has returned.
    void signal(int number);

    // Whether windows were left open, and the rest was killed.
    bool isLeftOpen() const { return isLeftOpen_; }

private:
    bool follow(const std::function<bool()> &goesOn, const Take &take, std::optional<BootClock::time_point> limit, std::stop_token stop);
    bool hasUnwritten();
    void writeOn();

    const bool leavesWindows_;
    std::atomic<bool> isLeftOpen_ = false;
    pid_t id_ = 0;
    Descriptor process_; // readable when the program has ended
    Descriptor output_;
    Descriptor errors_;
    Descriptor outputOfWindows_; // the same output, for whoever reads it on when they are left open
    Descriptor wake_; // readable when whoever follows has something else to see to

    std::mutex mutex_;
    Descriptor input_; // closed only while nothing is unwritten
    QByteArray unwritten_;
    bool inputEnds_ = false;
    std::optional<ProgramEnd> end_; // set when the program is collected
};
