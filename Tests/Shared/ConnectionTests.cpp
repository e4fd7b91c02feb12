#include "FolderTest.h"
#include "Shared/Connection.h"

class ConnectionTest : public FolderTest { };

TEST_F(ConnectionTest, NeedsARouteOutOfTheOwnNetwork)
{
    const QByteArray near = "Iface\tDestination\tGateway \tFlags\tRefCnt\tUse\tMetric\tMask\t\tMTU\tWindow\tIRTT\n"
                            "eth0\t0000FEA9\t00000000\t0001\t0\t0\t0\t0000FFFF\t0\t0\t0\n";
    const QByteArray everywhere(32, '0');
    write("route", near);
    write("ipv6_route", everywhere + " 00 " + everywhere + " 00 " + everywhere + " ffffffff 00000001 00000000 00200200       lo\n");
    EXPECT_FALSE(Connection::hasWayOut(folder.path()));
    write("route", near + "eth0\t00000000\t010011AC\t0003\t0\t0\t0\t00000000\t0\t0\t0\n");
    EXPECT_TRUE(Connection::hasWayOut(folder.path()));
    write("route", near);
    write("ipv6_route",
        everywhere + " 00 " + everywhere + " 00 fe800000000000000000000000000001 00000064 00000001 00000000 00000003     eth0\n");
    EXPECT_TRUE(Connection::hasWayOut(folder.path()));
}
