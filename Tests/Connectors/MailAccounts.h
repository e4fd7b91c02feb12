#pragma once

#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"
#include "SourcePath.h"

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <csignal>
#include <sys/prctl.h>

// Two mail accounts as the user has set them up, "Work" (ann@example.org) and "Home / Bob" (bob@example.org), on real servers. For the body
// of `withDesktop`, since their passwords lie in the keyring.
class MailAccounts {
public:
    // `sizes` are mailboxes of Ann's with so many letters, named by the number. With a port, her servers are there.
    explicit MailAccounts(const QStringList &sizes = {}, int port = 0, const QByteArray &bobsName = "Home / Bob")
    {
        QFile::setPermissions(place_.path(), QFile::Permissions(0x7755)); // the mail server runs as somebody else
        servers_.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGTERM); });
        servers_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        servers_.start("/usr/bin/python3", QStringList{sourcePath("Tests/Connectors/mailServers.py"), place_.path()} + sizes);
        while (!servers_.canReadLine() && servers_.waitForReadyRead(300'000)) { }
        const QByteArrayList ports = servers_.readLine().trimmed().split(' ');
        port_ = QString::fromUtf8(ports.value(0));
        add("ann", "Work", port ? QByteArrayList(2, QByteArray::number(port)) : ports);
        add("bob", bobsName, {ports.value(2), ports.value(1)});
    }
    ~MailAccounts()
    {
        servers_.closeWriteChannel();
        servers_.waitForFinished();
    }

    // All that the server has sent, each with the addresses that it went to.
    QByteArray sent() const { return Files::read(place_.path() + "/sent").value_or(""); }

    // A letter that comes into a mailbox of Ann's, with its head.
    void receive(const QString &mailbox, const QByteArray &letter) const
    {
        elsewhere(mailbox, "server.append(sys.argv[2], None, None, sys.stdin.buffer.read())", letter);
    }

    // What happens, in Python, before each letter that is put into a mailbox of Bob's: "server" has Ann's inbox open, "number" counts the
    // letters, and cut() ends the connection.
    void meanwhile(const QByteArray &work) const { Files::write(place_.path() + "/meanwhile", work); }

    // What another program of Ann's does in a mailbox, in Python with "server". Gives what it prints.
    QByteArray elsewhere(const QString &mailbox, const QString &work, const QByteArray &input = {}) const
    {
        const QString program = "import imaplib, sys; server = imaplib.IMAP4('127.0.0.1', int(sys.argv[1])); "
                                "server.login('ann', 'secret'); server.select(sys.argv[2]); ";
        const ProgramResult result =
            Programs::run({.program = "/usr/bin/python3", .arguments = {"-c", program + work, port_, mailbox}, .input = input});
        return result.output.trimmed();
    }

    static void setPassword(const QString &user, const QByteArray &password)
    {
        Programs::run({.program = "secret-tool",
            .arguments = {"store", "--label=mail", "e-source-uid", user, "eds-origin", "evolution-data-server"},
            .input = password});
    }

private:
    static void add(const QByteArray &user, const QByteArray &title, const QByteArrayList &ports)
    {
        const QString folder = qEnvironmentVariable("XDG_CONFIG_HOME") + "/evolution/sources/";
        const auto write = [&](const QString &name, const QByteArray &parent, const QByteArray &more) {
            Files::write(folder + name + ".source",
                "[Data Source]\nDisplayName=" + title + "\nEnabled=true\nParent=" + parent + "\n\n" + more + "\n[Security]\nMethod=none\n");
        };
        QDir().mkpath(folder);
        const QByteArray server = "\n[Authentication]\nHost=127.0.0.1\nPort=";
        write(user, "",
            "[Mail Account]\nBackendName=imapx\nIdentityUid=" + user + "-identity\n" + server + ports.value(0) + "\nUser=" + user + "\n");
        write(user + "-identity", user,
            "[Mail Identity]\nName=Me\nAddress=" + user + "@example.org\n\n[Mail Submission]\nTransportUid=" + user + "-transport\n");
        write(user + "-transport", user, "[Mail Transport]\nBackendName=smtp\n" + server + ports.value(1) + "\n");
        setPassword(user, "secret");
    }

    const QTemporaryDir place_{"/tmp/mail-XXXXXX"}; // short, for the names of sockets
    QProcess servers_;
    QString port_;
};
