#include "Themes/Motion.h"
#include "Wait.h"

#include <QDBusMessage>
#include <QDBusVariant>
#include <QProcess>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/prctl.h>

// Answers as a desktop does whose user switched animations off.
class Portal : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.Settings")

public:
    Q_SCRIPTABLE QDBusVariant Read(const QString &group, const QString &key)
    {
        EXPECT_EQ(group + ' ' + key, "org.gnome.desktop.interface enable-animations");
        return QDBusVariant(QVariant::fromValue(QDBusVariant(false)));
    }
};

TEST(Motion, IsReducedWhereTheDesktopSaysSo)
{
    QProcess bus;
    bus.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
    bus.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
    ASSERT_TRUE(bus.waitForReadyRead());
    const QString address = QString::fromUtf8(bus.readLine()).trimmed();
    QDBusConnection desktop = QDBusConnection::connectToBus(address, "desktop");
    Portal portal;
    ASSERT_TRUE(desktop.registerObject("/org/freedesktop/portal/desktop", &portal, QDBusConnection::ExportScriptableContents));
    ASSERT_TRUE(desktop.registerService("org.freedesktop.portal.Desktop"));

    const Motion motion(QDBusConnection::connectToBus(address, "program"));
    EXPECT_TRUE(eventually([&] { return motion.isReduced(); }));
    QDBusMessage change =
        QDBusMessage::createSignal("/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "SettingChanged");
    desktop.send(change << "org.gnome.desktop.interface"
                        << "enable-animations" << QVariant::fromValue(QDBusVariant(true)));
    EXPECT_TRUE(eventually([&] { return !motion.isReduced(); }));

    QDBusConnection::disconnectFromBus("desktop");
    QDBusConnection::disconnectFromBus("program");
    bus.kill();
    bus.waitForFinished();
}

#include "MotionTests.moc"
