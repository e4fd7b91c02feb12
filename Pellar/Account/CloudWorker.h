#pragma once

#include "Account/CloudStudio.h"
#include "Platform/Gate.h"
#include "Platform/MainThread.h"
#include "Providers/Cloud/CloudSession.h"

#include <QPointer>

// Has the service do work for an account, and shows in its studio what comes of it. All of this waits: never on the main thread.
// It throws `CloudFailure`, and `Cancelled` when the work is stopped or the studio is gone.
struct CloudWorker {
    // The service makes one thing at a time. Agents wait for each other before they wait with the user, who so comes next.
    struct Turns {
        StoppableGate agents, all;
    };

    QPointer<CloudStudio> studio;
    std::shared_ptr<CloudSession> session;
    std::shared_ptr<Turns> turns;

    CloudOutcome perform(const CloudWork &work) const;
    // Reads the catalog anew.
    void refresh() const;
    // An agent's picture. One of which nobody knows yet how it ended is looked into first.
    CloudOutcome makePicture(const CloudWork &work) const;
    // What the user asked for. The studio says what went wrong, except for what ends the sign-in.
    void run(const CloudWork &work) const;

private:
    template <class Work>
    auto inStudio(Work work) const;
    CloudOutcome generate(const CloudWork &work) const;
    void carryOut(const CloudWork &work) const;
    void heed(const CloudFailure &failure, const CloudWork &work) const;
};
