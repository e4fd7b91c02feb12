#include "Shared/Connection.h"

#include "Platform/Files.h"

#include <linux/netlink.h>
#include <linux/route.h>
#include <linux/rtnetlink.h>
#include <sys/socket.h>

// The words of each route that the system knows.
static QList<QStringList> routes(const QString &file)
{
    QList<QStringList> routes;
    for (const QString &line : Files::textIfReadable(file).value_or("").split('\n'))
        routes.append(line.simplified().split(' '));
    return routes;
}

static bool isUsable(const QString &flags)
{
    const uint bits = flags.toUInt(nullptr, 16);
    return (bits & RTF_UP) && !(bits & RTF_REJECT);
}

bool Connection::hasWayOut(const QString &folder)
{
    // A route to everywhere has neither an address nor a mask.
    const auto leadsOut = [](const QStringList &route) {
        return route.size() > 7 && route[1] == "00000000" && route[7] == "00000000" && isUsable(route[3]);
    };
    const auto leadsOutBySix = [](const QStringList &route) {
        return route.size() > 9 && route[0].count('0') == 32 && route[1] == "00" && isUsable(route[8]);
    };
    const QList<QStringList> four = routes(folder + "/route"), six = routes(folder + "/ipv6_route");
    return std::any_of(four.begin(), four.end(), leadsOut) || std::any_of(six.begin(), six.end(), leadsOutBySix);
}

Connection::Connection(QObject *parent) : QObject(parent), isOnline_(hasWayOut())
{
    changes_ = Descriptor(::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE));
    sockaddr_nl address{};
    address.nl_family = AF_NETLINK;
    address.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_ROUTE | RTMGRP_IPV6_ROUTE;
    if (!changes_.isOpen() || ::bind(changes_.number, reinterpret_cast<const sockaddr *>(&address), sizeof address) < 0)
        return;
    notifier_ = std::make_unique<QSocketNotifier>(changes_.number, QSocketNotifier::Read);
    connect(notifier_.get(), &QSocketNotifier::activated, this, &Connection::hear);
}

void Connection::hear()
{
    // What changed is read from the routes themselves.
    char heard[8192];
    while (::recv(changes_.number, heard, sizeof heard, 0) > 0) { }
    set_isOnline(hasWayOut());
}
