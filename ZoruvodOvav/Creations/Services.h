#pragma once

#include "Platform/Names.h"
#include "Platform/Programs/Program.h"
#include "Records/Creation.h"
#include "Records/Workspace.h"

// Something that was made, at work on a port of this computer: its program, or its files shown to browsers.
struct Service {
    Q_GADGET
public:
    enum class Kind { Program, Preview };

    FIELD(QString, name) // a creation's handle
    Kind kind = Kind::Program;
    FIELD(QString, summary) // one line for people
    FIELD(QString, address) // "http://localhost:8520/"
    FIELD(bool, onNetwork) // other computers reach it too
    FIELD(QDateTime, started)
    FIELD(QString, folder) // in which the program runs, or whose files are shown
public:
    bool operator==(const Service &) const = default;
};
template <>
inline constexpr auto namesOf<Service::Kind> = std::array{"program", "preview"};

// The services that run, in the order in which they were started. Names are compared without letter case. Starting blocks.
namespace Services {

// The program that a creation's blueprint starts, and the files that it shows to browsers.
Service program(const Creation &creation, const Blueprint &blueprint);
Service preview(const Creation &creation, const Blueprint &blueprint, bool onNetwork);

// Starts a program, which has to listen on the port in PORT at the address in HOST alone, and waits for its first answer. Whatever ran for
// the folder is stopped.
Service program(const QString &command, const QString &folder, const QString &name, const QString &title, std::chrono::seconds timeout);
// Shows a folder's files to browsers. One that is shown in the same way already goes on.
Service preview(const QString &folder, const QString &name, const QString &title, bool onNetwork);
// The page of a folder of the creation, for the program's own eyes: whoever else looks at it goes on doing so.
QUrl pageOf(const QString &folder, const Creation &creation);
// Where a service answers on this computer, whatever others call it.
QUrl local(const Service &service);

QList<Service> all();
// Those that agents behind the fence know of: not other workspaces'.
QList<Service> within(const std::optional<WorkspaceFence> &fence);
// What a program wrote, and how it ended; nothing for a preview, and for what was stopped.
std::optional<Program::State> output(const Service &service);

// How many were stopped. Things in different places may have the same name: with a folder, only those in it or below.
qsizetype stop(const QString &name);
qsizetype stop(const QString &name, const QString &folder);
void stopAll();
// For the end of the application: kills the programs and waits for nothing.
void stopNow();

}
