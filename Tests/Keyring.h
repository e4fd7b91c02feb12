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
        bus_.start("dbus-daemon", {"--config-file=" + settings(), "--nofork", "--nopidfile"});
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
    // Calendars, mail and the keyring start by themselves when they are asked; whatever else this computer has doesn't.
    static QString settings()
    {
        const QString folder = QDir::homePath() + "/bus", installed = "/usr/share/dbus-1/services/";
        QDir().mkpath(folder);
        for (const QString &name : QDir(installed).entryList({"org.gnome.evolution.*", "org.freedesktop.secrets.*"}))
            QFile::link(installed + name, folder + '/' + name);
        QFile file(folder + "/settings.xml");
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(QString(R"(<busconfig><type>session</type><listen>%1</listen><servicedir>%2</servicedir><policy context="default">
            <allow send_destination="*" eavesdrop="true"/><allow eavesdrop="true"/><allow own="*"/></policy></busconfig>)")
                       .arg(qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"), folder)
                       .toUtf8());
        return file.fileName();
    }

    // What the bus itself answers. Asking the keyring would start another one while there is none.
    static QByteArray asked(const QString &question, const QStringList &words = {})
    {
        const QStringList call{"--print-reply", "--dest=org.freedesktop.DBus", "/", "org.freedesktop.DBus." + question};
        return Programs::run({.program = "dbus-send", .arguments = call + words}).output;
    }

    QProcess bus_;
};
