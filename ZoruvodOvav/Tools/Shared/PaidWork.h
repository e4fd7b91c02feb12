#pragma once

#include "Platform/Gate.h"
#include "Tools/Shared/OrderNote.h"
#include "Tools/ToolContext.h"
#include "Tools/ToolOutput.h"

// What a vendor makes for money: a picture, sound or a clip. It is ordered, counted and saved on a thread of its own, as work of its
// workspace, and a call only waits for it. So neither Stop nor a closed chat nor a full disk loses what is paid for.
class PaidWork : public std::enable_shared_from_this<PaidWork> {
public:
    struct Made {
        QByteArray data{};
        QString ending{}; // of its file, when it isn't the one that was asked for
    };
    struct Order {
        QString file{}; // where it will lie
        std::optional<Files::Stamp> replaces{}; // the file that lies there, if it is still that one; what comes late replaces none
        QString model{}; // whose spending limit holds; empty when there is none
        double cost = 0; // dollars, as expected
        bool isTaken = false; // by the vendor, for an earlier call
        QString name{}; // under which other calls find the work
        std::function<Made(PaidWork &work)> make{}; // blocks until it is there
        std::function<void()> count{}; // notes what it cost
        std::function<void(const QString &file, bool isThere)> place{}; // hears where it is saved, before and after
    };

    // Waits until it is this call's turn, orders, and waits for the file. Gives what the call answers when there is none. Throws what
    // `make` throws. Nothing is ordered when the call is stopped before its turn.
    using Result = std::variant<QString, ToolOutput>;
    static Result run(const Order &order, const ToolContext &context, StoppableGate *turns = nullptr);
    // What a call answers that was stopped while it looked at the file: where it is.
    static ToolOutput answer(const QString &file, const std::function<ToolOutput()> &look);

    // Begins without anybody who waits, unless work of that name is under way.
    static void begin(const Order &order);

    // For `make`. What those who wait are told of how it goes; and that they get this failure while the work goes on.
    void tell(const QString &line);
    void letGo(std::exception_ptr failure);
    // For a client's `onRetry`, which hears of each pause at its beginning and at its end. The vendor has taken nothing yet: when nobody
    // waits by then, nothing is ordered any more.
    std::function<void(const QString &)> retries();
    // The vendor has taken the order, and it is known how to get what was made: also to the next run of the program.
    void setTaken() { note_->remove(); }

private:
    PaidWork(const Order &order, int waiting, const std::shared_ptr<FileVersions> &versions) :
        order_(order), versions_(versions), waiting_(waiting)
    {
    }
    static std::shared_ptr<PaidWork> named(const QString &name);
    static std::shared_ptr<PaidWork> started(const Order &order, int waiting, const std::shared_ptr<FileVersions> &versions);
    bool join();
    Result wait(const ToolContext &context);
    void work();
    void save(const Made &made);
    QString place(const Made &made);
    QString leave();
    void letGoOfNote();

    std::shared_ptr<OrderNote> note_; // until what was ordered is safe, and those who wait for it have answered
    std::mutex mutex_; // guards what follows
    std::condition_variable_any changed_;
    Order order_;
    std::shared_ptr<FileVersions> versions_; // of the session that waits
    int waiting_; // calls
    bool isPausing_ = false; // before the order is sent again
    QString line_;
    std::exception_ptr failure_;
    int failures_ = 0;
    bool isOver_ = false;
};
