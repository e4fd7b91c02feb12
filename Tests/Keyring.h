#pragma once

#include "Platform/Programs/Programs.h"
#include "Wait.h"

#include <QProcess>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/prctl.h>

// The user's session bus with an open keyring on it, both in the home of the tests.
class Keyring {
public:
    Keyring()
    {
        bus_.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.remove("DISPLAY"); // so nobody is asked for a password
        environment.remove("WAYLAND_DISPLAY");
        bus_.setProcessEnvironment(environment);
        bus_.setStandardErrorFile(QProcess::nullDevice());
        const QString address = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS");
        bus_.start("dbus-daemon", {"--session", "--nofork", "--nopidfile", "--address=" + address});
        EXPECT_TRUE(eventually([] { return !asked("GetId").isEmpty(); })) << "no session bus";
        Programs::run({.program = "gnome-keyring-daemon", .arguments = {"--unlock", "--components=secrets"}, .input = "password"});
        const auto isThere = [] { return asked("NameHasOwner", {"string:org.freedesktop.secrets"}).contains("true"); };
        EXPECT_TRUE(eventually(isThere)) << "no keyring"; // it goes on by itself before the bus knows it
    }
    ~Keyring()
    {
        bus_.kill(); // and the keyring goes with it
        bus_.waitForFinished();
    }

    static void lock()
    {
        Programs::run({.program = "dbus-send",
            .arguments = {"--print-reply", "--dest=org.freedesktop.secrets", "/org/freedesktop/secrets",
                "org.freedesktop.Secret.Service.Lock", "array:objpath:/org/freedesktop/secrets/collection/login"}});
    }

    // What another program finds there.
    static QByteArray lookUp(const QString &service, const QString &account)
    {
        return Programs::run({.program = "secret-tool", .arguments = {"lookup", "service", service, "account", account}}).output;
    }
    static void store(const QString &service, const QString &account, const QByteArray &secret)
    {
        Programs::run(
            {.program = "secret-tool", .arguments = {"store", "--label=older", "service", service, "account", account}, .input = secret});
    }

private:
    // What the bus itself answers. Asking the keyring would start another one while there is none.
    static QByteArray asked(const QString &question, const QStringList &words = {})
    {
        const QStringList call{"--print-reply", "--dest=org.freedesktop.DBus", "/", "org.freedesktop.DBus." + question};
        return Programs::run({.program = "dbus-send", .arguments = call + words}).output;
    }

    QProcess bus_;
};
