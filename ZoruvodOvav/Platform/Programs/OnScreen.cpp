#include "Platform/Programs/OnScreen.h"

#include "Platform/Descriptor.h"

#include <QDir>
#include <QRegularExpression>
#include <QSet>
#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <linux/netlink.h>
#include <linux/rtnetlink.h>
#include <linux/sock_diag.h>
#include <linux/unix_diag.h>
#include <memory>
#include <sys/socket.h>
#include <xcb/xcb.h>

// The sockets at which the displays listen; empty without one.
static QByteArray placeOfX()
{
    static const QRegularExpression local("^(?:unix)?:(\\d+)");
    const QRegularExpressionMatch number = local.match(qEnvironmentVariable("DISPLAY"));
    return number.hasMatch() ? "/tmp/.X11-unix/X" + number.captured(1).toLatin1() : QByteArray();
}

static QByteArray placeOfWayland()
{
    const QByteArray name = qgetenv("WAYLAND_DISPLAY");
    return name.isEmpty() || name.startsWith('/') ? name : qgetenv("XDG_RUNTIME_DIR") + '/' + name;
}

// The other ends of a display's connections, by their inodes. Only this list of the system's tells which two ends belong together.
static QSet<quint32> connectedTo(const QByteArray &place)
{
    struct Request {
        nlmsghdr head{.nlmsg_len = sizeof(Request), .nlmsg_type = SOCK_DIAG_BY_FAMILY, .nlmsg_flags = NLM_F_REQUEST | NLM_F_DUMP};
        unix_diag_req what{.sdiag_family = AF_UNIX, .udiag_states = ~0u, .udiag_show = UDIAG_SHOW_NAME | UDIAG_SHOW_PEER};
    } const request;
    const Descriptor line(::socket(AF_NETLINK, SOCK_DGRAM | SOCK_CLOEXEC, NETLINK_SOCK_DIAG));
    QSet<quint32> ends;
    if (place.isEmpty() || ::send(line.number, &request, sizeof request, 0) < 0)
        return ends;
    alignas(nlmsghdr) char buffer[65536];
    for (;;) {
        ssize_t size = ::recv(line.number, buffer, sizeof buffer, 0);
        if (size <= 0)
            return ends;
        for (auto *message = reinterpret_cast<nlmsghdr *>(buffer); NLMSG_OK(message, size); message = NLMSG_NEXT(message, size)) {
            if (message->nlmsg_type != SOCK_DIAG_BY_FAMILY)
                return ends;
            auto *socket = static_cast<unix_diag_msg *>(NLMSG_DATA(message));
            ssize_t left = message->nlmsg_len - NLMSG_LENGTH(sizeof *socket);
            QByteArray name;
            quint32 peer = 0;
            for (auto *fact = reinterpret_cast<rtattr *>(socket + 1); RTA_OK(fact, left); fact = RTA_NEXT(fact, left))
                if (fact->rta_type == UNIX_DIAG_NAME)
                    name = QByteArray(static_cast<const char *>(RTA_DATA(fact)), RTA_PAYLOAD(fact)).replace('\0', "");
                else if (fact->rta_type == UNIX_DIAG_PEER)
                    peer = *static_cast<const quint32 *>(RTA_DATA(fact));
            if (name == place)
                ends.insert(peer);
        }
    }
}

struct Freed {
    void operator()(void *reply) const { std::free(reply); }
};

// The programs whose windows the window manager lists; nothing when it doesn't tell. Others talk with the display too, such as a script
// that moves the pointer: it has to end when the user stops it.
static std::optional<QSet<pid_t>> ownersOfWindows()
{
    const std::unique_ptr<xcb_connection_t, decltype([](xcb_connection_t *line) { ::xcb_disconnect(line); })> line(
        ::xcb_connect(nullptr, nullptr));
    if (::xcb_connection_has_error(line.get()))
        return {};
    const auto atom = [&](const QByteArray &name) {
        const std::unique_ptr<xcb_intern_atom_reply_t, Freed> reply(
            ::xcb_intern_atom_reply(line.get(), ::xcb_intern_atom(line.get(), true, name.size(), name.constData()), nullptr));
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    };
    const auto numbers = [&](xcb_window_t window, xcb_atom_t property) -> std::optional<QList<quint32>> {
        const auto asked = ::xcb_get_property(line.get(), false, window, property, XCB_ATOM_ANY, 0, 4096);
        const std::unique_ptr<xcb_get_property_reply_t, Freed> reply(::xcb_get_property_reply(line.get(), asked, nullptr));
        if (!reply || reply->format != 32)
            return {};
        const auto *first = static_cast<const quint32 *>(::xcb_get_property_value(reply.get()));
        return QList<quint32>(first, first + reply->value_len);
    };
    const xcb_window_t root = ::xcb_setup_roots_iterator(::xcb_get_setup(line.get())).data->root;
    const std::optional<QList<quint32>> windows = numbers(root, atom("_NET_CLIENT_LIST"));
    if (!windows)
        return {};
    const xcb_atom_t owner = atom("_NET_WM_PID");
    QSet<pid_t> owners;
    for (const quint32 window : *windows)
        for (const quint32 program : numbers(window, owner).value_or(QList<quint32>()))
            owners.insert(program);
    return owners;
}

QMap<pid_t, pid_t> OnScreen::programsOf(pid_t session)
{
    QMap<pid_t, pid_t> parents;
    for (const QString &id : QDir("/proc").entryList(QDir::Dirs)) {
        QFile file("/proc/" + id + "/stat");
        if (id.toInt() == 0 || !file.open(QFile::ReadOnly))
            continue;
        const QByteArray line = file.readAll();
        const QByteArrayList facts = line.mid(line.lastIndexOf(')') + 2).split(' '); // state, parent, group, session
        if (facts.value(3).toInt() == session)
            parents[id.toInt()] = facts[1].toInt();
    }
    return parents;
}

static bool isAmong(const QSet<quint32> &ends, pid_t program)
{
    if (ends.isEmpty())
        return false;
    const QString folder = QString("/proc/%1/fd/").arg(program);
    const QStringList files = QDir(folder).entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
    return std::ranges::any_of(files, [&](const QString &file) {
        char target[64]{};
        const ssize_t size = ::readlink(QFile::encodeName(folder + file).constData(), target, sizeof target);
        const QByteArray name(target, std::max<ssize_t>(size, 0));
        return name.startsWith("socket:[") && ends.contains(name.mid(8).chopped(1).toUInt());
    });
}

// Whether what it runs ends with it.
static bool isSandbox(pid_t program)
{
    QFile file(QString("/proc/%1/comm").arg(program));
    return file.open(QFile::ReadOnly) && file.readAll().trimmed() == "bwrap";
}

std::optional<bool> OnScreen::leaveAlone(pid_t session)
{
    const QSet<quint32> onX = connectedTo(placeOfX()), onWayland = connectedTo(placeOfWayland());
    const std::optional<QSet<pid_t>> owners = onX.isEmpty() ? std::nullopt : ownersOfWindows();
    const QMap<pid_t, pid_t> parents = programsOf(session);
    QSet<pid_t> left;
    for (const pid_t program : parents.keys())
        if (isAmong(onWayland, program) || (isAmong(onX, program) && (!owners || owners->contains(program))))
            left.insert(program);
    if (left.isEmpty())
        return {};
    const QSet<pid_t> shown = left;
    const auto descendsFromShown = [&](pid_t program) {
        while (parents.contains(program) && !shown.contains(program))
            program = parents[program];
        return shown.contains(program);
    };
    for (const pid_t program : parents.keys())
        if (descendsFromShown(program))
            left.insert(program);
    // All others that wait for one would go on: a shell with its line, a script with what it does in a browser.
    for (const pid_t program : shown)
        for (pid_t above = parents[program]; parents.contains(above); above = parents[above])
            if (isSandbox(above))
                left.insert(above);
    for (const pid_t program : parents.keys()) // the oldest first: a shell starts nothing more
        if (!left.contains(program))
            ::kill(program, SIGKILL);
    return !left.contains(session);
}
