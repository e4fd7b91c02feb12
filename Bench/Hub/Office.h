/*
 * Fills a workspace with agents and saved chats for benchmarks to read. Agents::folder() and
 * SessionStore() aren't told which workspace is meant, so both are called inside
 * Workspaces::within.
 */
#pragma once

#include "Providers/Local.h"
#include "Records/Agent.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionStore.h"

// A workspace in which much was said.
namespace Office {

// Gives it 20 agents, and chats with them of 20 long lines each.
inline void fill(const Workspace &workspace, int chats)
{
    Workspaces::within(workspace, [chats] {
        const QDateTime then = QDateTime::currentDateTimeUtc().addDays(-1);
        for (int number = 0; number < 20; ++number)
            Agents::create({.name = "Ada", .handle = "ada-" + QString::number(number), .brain = Local::placeholder()}, Agents::folder());
        for (int number = 0; number < chats; ++number) {
            // The remainder keeps to the 20 handles created above and deals the chats out evenly:
            // chat 43 goes to "ada-3", and 1,000 chats make 50 for each agent.
            SavedSession saved{.info = {.id = QString::number(number),
                                   .agent = "ada-" + QString::number(number % 20),
                                   .providerName = "local",
                                   .created = then,
                                   .updated = then}};
            for (int line = 0; line < 20; ++line)
                saved.history.append(Json{{"role", "user"}, {"text", QString(1000, 'x')}});
            SessionStore().save(saved);
        }
    });
}

}
