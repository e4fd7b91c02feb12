/*
 * Starts, lists and stops what serves a creation to browsers: its own program, or a file server
 * for one of its folders. Starts take turns by folder, and what ran there before is reused or
 * stopped. What was started enters the shared list once it answers or has its port, and from there
 * it's found for listing, output and stopping. One mutex guards that list; starting and stopping a
 * service, which can take long, happen outside it.
 */
#include "Creations/Services.h"

#include "Creations/SitePorts.h"
#include "Formats/PathPattern.h"
#include "Platform/Descriptor.h"
#include "Platform/Files.h"
#include "Platform/Gate.h"
#include "Platform/Programs/ChildProgram.h"
#include "Platform/RunningWork.h"
#include "Records/Blueprint.h"
#include "Web/HTTPSession.h"
#include "Web/StaticFileServer.h"

#include <QDir>
#include <QHostInfo>
#include <QNetworkInterface>
#include <QSysInfo>
#include <QTcpSocket>
#include <algorithm>
#include <map>
#include <sys/socket.h>
#include <sys/un.h>

using namespace std::chrono_literals;

namespace {

// Either `server` or `program` is set, never both, and that decides how stopThose() ends it.
struct Running {
    Service service;
    std::shared_ptr<StaticFileServer> server; // of a preview
    std::optional<Program> program;
    std::shared_ptr<RunningWork> work{}; // it ends before its folder is deleted
};

// A port that nobody else is given while its program starts, not by another run of ours either.
class PromisedPort {
public:
    PromisedPort(const QString &folder, bool mayBeClosing)
    {
        // The test comes before the claim, and a claim that fails leaves the socket unbound, so it
        // can try the next port. Without the claim, two starts could both find a port free before
        // either program listens on it.
        for (const int port : SitePorts::choices(folder, 8520, 100))
            if (Program::isFree(port, mayBeClosing) && claim(port)) {
                number = port;
                return;
            }
        throw Failure("There's no free port for it to listen on.");
    }

    int number = 0;

private:
    // A name that the system gives to one socket at a time.
    bool claim(int port)
    {
        // The path begins with a zero byte, which on Linux means a name without a file: nothing is
        // left on disk, and the name is free again as soon as the socket closes.
        sockaddr_un name{.sun_family = AF_UNIX, .sun_path = {}};
        const std::string text = "pellar-port-" + std::to_string(port);
        text.copy(name.sun_path + 1, text.size());
        // The length takes in the leading zero byte and no closing one, since each byte counted
        // belongs to such a name. For port 8520 that is 1 + 16 bytes after the start of sun_path.
        return ::bind(claim_.number, reinterpret_cast<const sockaddr *>(&name), offsetof(sockaddr_un, sun_path) + 1 + text.size()) == 0;
    }

    // Holds the claim for as long as this object lives, so keep the object until the program
    // listens.
    const Descriptor claim_{::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0)};
};

}

static std::mutex mutex; // guards the list
static QList<Running> &running = *new QList<Running>; // never destroyed: the servers' thread ends with the program

// Takes the meant ones out of the list under the lock, then stops them without it, so that others
// can use the list meanwhile. `isMeant` runs with the lock held and must not take it itself. Gives
// how many were stopped.
template <class Meant>
static qsizetype stopThose(Meant isMeant)
{
    QList<Running> stopped;
    {
        const std::lock_guard lock(mutex);
        // Puts the meant ones in front and keeps the order of the rest: with B meant, A B C
        // becomes B A C, and `others` points to A.
        const auto others = std::ranges::stable_partition(running, isMeant, &Running::service).begin();
        stopped = {running.begin(), others};
        running.erase(running.begin(), others);
    }
    for (Running &service : stopped) {
        if (service.server)
            service.server->stop();
        if (service.program)
            service.program->stop();
    }
    return stopped.size();
}

static qsizetype stopIn(const QString &folder)
{
    return stopThose([&](const Service &service) { return service.folder == folder; });
}

static void add(Running started)
{
    const QString folder = started.service.folder;
    const std::lock_guard lock(mutex); // whoever is told of the work finds it in the list
    // Holds its own copy of the folder, as it may be called long after this function is done. It
    // waits for the same lock, so it can't look for the service before the line below has added
    // it.
    started.work = std::make_shared<RunningWork>(folder, [folder] { stopIn(folder); });
    running.append(started);
}

// Any answer will do, whatever it says.
static bool answers(const QString &address)
{
    static HTTPSession probes;
    try {
        // A redirect isn't followed: that the program sent one is answer enough, and it may lead
        // to another server.
        const HTTPExchange answer(probes, {.url = QUrl(address), .whole = 3s, .follows = [](const QUrl &) { return false; }});
        return true;
    } catch (const TransportFailure &) {
        return false;
    }
}

static QString written(const Program::State &state)
{
    const QString problems = Program::problems(state.output, 6000);
    return problems.isEmpty() ? " It wrote nothing." : " What it wrote (the errors, or the end of it):\n\n" + problems;
}

static void awaitAnswer(const Program &program, const QString &name, const QString &address, std::chrono::seconds timeout)
{
    const BootClock::time_point deadline = BootClock::now() + timeout;
    while (!answers(address)) {
        // The end of the program is looked at before the deadline, so that one that quit is
        // reported with its reason and not as slow.
        const Program::State state = program.state();
        if (state.ended)
            throw Failure(name + " didn't start: " + *state.ended + written(state));
        if (BootClock::now() > deadline)
            throw Failure(name + " was started but nothing answered at " + address + " in " + QString::number(timeout.count()) +
                " seconds. It has to listen on the port in PORT." + written(state));
        sleepFor(400ms);
    }
}

// A program may listen on all of the computer's addresses, whatever it was told.
static bool isOnNetwork(int port)
{
    // Tries to connect to the port at each of this computer's addresses but the loopback ones. One
    // that accepts is enough to count as reachable.
    return std::ranges::any_of(QNetworkInterface::allAddresses(), [&](const QHostAddress &address) {
        QTcpSocket socket;
        if (!address.isLoopback())
            socket.connectToHost(address, port);
        return !address.isLoopback() && socket.waitForConnected(1000);
    });
}

// One after the other for each folder: an agent and the user may start the same thing, and two programs would work on its data.
static StoppableGate &startsIn(const QString &folder)
{
    static std::mutex mutex;
    static std::map<QString, StoppableGate> gates;
    const std::lock_guard lock(mutex);
    // A reference into a map stays good when other folders are added, and gates are never removed,
    // so it can be used after the lock is gone.
    return gates[folder];
}

// Where it was before, if it can: people keep its address.
static Service startProgram(const QString &command, const QString &folder, const QString &name, const QString &title,
    std::chrono::seconds timeout, bool mayBeClosing = true)
{
    // The old program must be gone before the new one works on the same data. The pause gives it
    // time to let go of its port, and is skipped when nothing ran.
    if (stopIn(folder) > 0)
        sleepFor(600ms);
    const PromisedPort port(folder, mayBeClosing);
    const QString number = QString::number(port.number), address = "http://localhost:" + number + '/';
    Program program;
    program.start(command, folder, {{"PORT", number}, {"HOST", "127.0.0.1"}});
    try {
        awaitAnswer(program, name, address, timeout);
        // Can only be tested once it answers, since before that it may not be listening anywhere.
        if (isOnNetwork(port.number))
            throw Failure(name + " was stopped: It can be reached from the network. It has to listen on the address in HOST.");
    } catch (const Failure &) {
        // Asked for strictly this time, without allowing for a port that is still closing.
        const bool isClosing = !Program::isFree(port.number, false);
        // Tried once more at most, as the second call passes false. This call's `port` still holds
        // its claim during it, so the second try gets another port.
        if (mayBeClosing && program.state().ended && isClosing) // which may be why
            return startProgram(command, folder, name, title, timeout, false);
        program.stop();
        throw;
    } catch (...) {
        // Whatever else ends the wait must not leave a program running that isn't in the list,
        // where nobody could stop it by name.
        program.stop();
        throw;
    }
    const Service service{.name = name,
        .kind = Service::Kind::Program,
        .summary = title + ": " + command + ", in " + PathPattern::abbreviated(folder),
        .address = address,
        .started = QDateTime::currentDateTime(),
        .folder = folder};
    // Noted only after success, so a port where the program failed isn't kept for the folder.
    SitePorts::note(port.number, folder);
    add({.service = service, .program = program});
    return service;
}

Service Services::program(
    const QString &command, const QString &folder, const QString &name, const QString &title, std::chrono::seconds timeout)
{
    return startsIn(folder).run([&] { return startProgram(command, folder, name, title, timeout); });
}

// Other devices find this computer by its name in ".local", where that is looked after, or by its address in the network.
static QString networkName()
{
    const QString name = QSysInfo::machineHostName(), local = name + ".local";
    // A name with a dot, such as “desk.lan”, is taken as it is and not looked up. “desk” becomes
    // “desk.local” if that can be found.
    if (name.contains('.') || !QHostInfo::fromName(local).addresses().isEmpty())
        return name.contains('.') ? name : local;
    for (const QNetworkInterface &network : QNetworkInterface::allInterfaces())
        for (const QNetworkAddressEntry &entry : network.addressEntries())
            if (const QHostAddress address = entry.ip(); network.flags().testFlag(QNetworkInterface::IsRunning) &&
                address.protocol() == QAbstractSocket::IPv4Protocol && !address.isLoopback() && !address.isLinkLocal())
                return address.toString();
    return name;
}

// `onNetwork`: nothing when either will do.
static Service startPreview(const QString &folder, const QString &name, const QString &title, std::optional<bool> onNetwork)
{
    const QString shownFolder = PathPattern::abbreviated(folder);
    if (!QFileInfo(folder).isDir())
        throw Failure("There's nothing to show yet: " + shownFolder + " isn't there.");
    const QList<Service> services = Services::all();
    const auto found = std::ranges::find(services, folder, &Service::folder);
    // With nothing asked for, what runs is compared with itself and so always fits. If it's local
    // and the network is wanted, it is stopped and started anew.
    if (found != services.end() && found->onNetwork == onNetwork.value_or(found->onNetwork))
        return *found;
    stopIn(folder);

    // When either will do and nothing runs yet, it stays off the network.
    const bool isOpen = onNetwork.value_or(false);
    const auto server = std::make_shared<StaticFileServer>(folder, isOpen);
    const int port = server->start(SitePorts::choices(folder, 8420, 50));
    SitePorts::note(port, folder);
    const Service service{.name = name,
        .kind = Service::Kind::Preview,
        .summary = title + ", from " + shownFolder,
        .address = "http://" + (isOpen ? networkName() : "localhost") + ':' + QString::number(port) + '/',
        .onNetwork = isOpen,
        .started = QDateTime::currentDateTime(),
        .folder = folder};
    add({.service = service, .server = server});
    return service;
}

Service Services::preview(const QString &folder, const QString &name, const QString &title, bool onNetwork)
{
    return startsIn(folder).run([&] { return startPreview(folder, name, title, onNetwork); });
}

QUrl Services::local(const Service &service)
{
    // The same port under localhost, so that this computer reaches a preview whose address bears
    // its network name, even if it can't look that name up.
    return QUrl("http://localhost:" + QString::number(QUrl(service.address).port(80)) + '/');
}

QUrl Services::pageOf(const QString &place, const Creation &creation)
{
    // Folders are compared as text, in the gates and in the list: “site/” and “site” would count
    // as two.
    const QString folder = QDir::cleanPath(place);
    return startsIn(folder).run([&] { return local(startPreview(folder, creation.handle, creation.title, {})); });
}

Service Services::program(const Creation &creation, const Blueprint &blueprint)
{
    if (blueprint.run.isEmpty())
        throw Failure("The " + creation.blueprint + " blueprint makes nothing to run.");
    return program(blueprint.run, creation.folder, creation.handle, creation.title, 300s);
}

Service Services::preview(const Creation &creation, const Blueprint &blueprint, bool onNetwork)
{
    if (blueprint.serve.isEmpty())
        throw Failure("The " + creation.blueprint + " blueprint makes nothing to serve to a browser.");
    // Cleaned for the same comparison: a `serve` of "." gives the creation's own folder, without
    // "/." at its end.
    return preview(QDir::cleanPath(creation.folder + '/' + blueprint.serve), creation.handle, creation.title, onNetwork);
}

QList<Service> Services::all()
{
    // Gives copies, so the caller needs no lock and may find that a service has ended since.
    const std::lock_guard lock(mutex);
    QList<Service> services;
    for (const Running &entry : running)
        services.append(entry.service);
    return services;
}

QList<Service> Services::within(const std::optional<WorkspaceFence> &fence)
{
    QList<Service> services = all();
    // Without a fence nothing is taken out.
    services.removeIf([&](const Service &service) { return fence && fence->keepsOut(service.folder); });
    return services;
}

static bool isCalled(const Service &service, const QString &name)
{
    return service.name.compare(name, Qt::CaseInsensitive) == 0;
}

std::optional<Program::State> Services::output(const Service &service)
{
    // Copied out under the lock and asked for its state after it. A preview has no program, and
    // neither has a service that left the list: both give nothing.
    const std::optional<Program> program = [&] {
        const std::lock_guard lock(mutex);
        const auto found = std::ranges::find_if(running, [&](const Running &entry) { return entry.service == service; });
        return found == running.end() ? std::nullopt : found->program;
    }();
    return program ? std::optional(program->state()) : std::nullopt;
}

qsizetype Services::stop(const QString &name)
{
    // Several creations may have services of the same name; this stops them all, the other form
    // only those in or below a folder.
    return stopThose([&](const Service &service) { return isCalled(service, name); });
}

qsizetype Services::stop(const QString &name, const QString &folder)
{
    return stopThose([&](const Service &service) { return isCalled(service, name) && Files::isAtOrIn(service.folder, folder); });
}

void Services::stopAll()
{
    stopThose([](const Service &) { return true; });
}

void Services::stopNow()
{
    // Unlike stopAll(), this doesn't wait for the lock or go through the list, so the entries stay
    // and previews aren't stopped.
    ChildProgram::killAll();
}
