#include "Connectors/Calls.h"
#include "Connectors/MailAccounts.h"
#include "Desktop.h"
#include "Platform/Json.h"
#include "Platform/Wait.h"
#include "Wait.h"

#include <QRegularExpression>
#include <QTcpServer>
#include <QThread>
#include <thread>

static ConnectorResult call(const QString &tool, const Json &input)
{
    return called("mail", tool, input);
}

static QStringList ids(const QString &mailbox, const QString &account = "Work")
{
    QStringList ids;
    const QString text = call("list_messages", {{"mailbox", mailbox}, {"account", account}}).text;
    for (auto found = QRegularExpression("  id: (.*)").globalMatch(text); found.hasNext();)
        ids.append(found.next().captured(1));
    return ids;
}

TEST(MailConnector, ReadsAndFilesLetters)
{
    withDesktop([] {
        const MailAccounts accounts;
        EXPECT_EQ(call("list_mailboxes", Json::object()).text,
            "Unread in every inbox: 5\n- Home / Bob (imap)\n  - INBOX (1 unread)\n  - Sent\n  - Trash\n- Work (imap)\n  - INBOX (4 "
            "unread)\n  - "
            "Sent\n"
            "  - Trash\n  - Vendors\n    - GoDaddy (path: Vendors/GoDaddy)");

        const ConnectorResult newest = call("list_messages", {{"limit", 2}});
        EXPECT_EQ(newest.text,
            "The newest 2 of 5 in every inbox:\n- For Bob (unread)\n  id: Home / Bob / INBOX / 1-7\n  from: The Bänk <bank@example.com>\n"
            "  date: Thu, Nov 5, 2026, 12:00\n  preview: Your balance, as of today\n- Offer (unread)\n  id: Work / INBOX / 4-7\n"
            "  from: The Bänk <bank@example.com>\n  date: Wed, Nov 4, 2026, 12:00\n  preview: Buy now");
        EXPECT_TRUE(newest.outsideContent);
        EXPECT_EQ(call("list_messages", {{"search", "statement 2"}}).summary, "1 of 1 messages");
        const ConnectorResult letter = call("read_messages", {{"ids", {"Work / INBOX / 4-7", "Work / INBOX / 99-7", "x"}}});
        const QString &read = letter.text;
        EXPECT_TRUE(letter.outsideContent);
        EXPECT_TRUE(read.contains(
            "  to: ann@example.org\n  attachments: price list.pdf\n\nBuy now\n\n---\n\n- Work / INBOX / 99-7: couldn't be read ("))
            << qPrintable(read);
        EXPECT_TRUE(read.contains("- x: couldn't be read (x isn't a message id.)"));

        for (const char *path : {"Bank/Letters", "Vendors/Shop"}) // the second inside one that holds no letters itself
            EXPECT_EQ(call("create_mailbox", {{"path", path}, {"account", "work"}}).text, "Made " + QString(path) + '.');
        const ConnectorResult moved = call(
            "move_messages", {{"ids", {"Work / INBOX / 1-7", "Work / INBOX / 2-7", "Home / Bob / INBOX / 1-7"}}, {"mailbox", "letters"}});
        EXPECT_EQ(moved.summary, "Moved 2 to letters, 1 not"); // there is none at home
        EXPECT_EQ(ids("Bank/Letters").size(), 2);
        EXPECT_EQ(call("move_messages", {{"ids", {"Home / Bob / INBOX / 1-7"}}, {"mailbox", "Letters"}, {"account", "Work"}}).summary,
            "Moved 1 to Letters");
        EXPECT_TRUE(ids("INBOX", "Home / Bob").isEmpty());
        EXPECT_EQ(ids("letters").size(), 3);

        EXPECT_EQ(call("set_flags", {{"ids", {"Work / INBOX / 3-7"}}, {"read", true}, {"flagged", true}}).text, "Changed 1.");
        EXPECT_TRUE(call("list_messages", {{"account", "Work"}}).text.contains("- Statement 3 (flagged)"));
        call("set_flags", {{"ids", {"Work / INBOX / 3-7"}}, {"flagged", false}}); // it stays read
        EXPECT_EQ(call("list_messages", {{"account", "Work"}, {"unread_only", true}}).summary, "1 of 1 messages");
        EXPECT_EQ(meant("mail", "delete_messages", {{"ids", {"Work / INBOX / 3-7", "no ID", "Work / INBOX / 4-7"}}}),
            "“Statement 3” from The Bänk <bank@example.com>\n“Offer” from The Bänk <bank@example.com>");
        EXPECT_EQ(call("delete_messages", {{"ids", {"Work / INBOX / 3-7", "Work / INBOX / 4-7"}}}).text, "Moved 2 to the Trash.");
        EXPECT_EQ(ids("Trash").size(), 2);
        EXPECT_TRUE(ids("INBOX").isEmpty());
        EXPECT_TRUE(call("delete_messages", {{"ids", ids("Trash")}}).failed); // they would be gone for good
        EXPECT_EQ(ids("Trash").size(), 2);
    });
}

TEST(MailConnector, LeavesWhatOthersHaveMarked)
{
    withDesktop([] {
        const MailAccounts accounts;
        accounts.elsewhere("INBOX", "server.store('1', '+FLAGS', '(\\\\Deleted)')");
        EXPECT_EQ(call("delete_messages", {{"ids", {"Work / INBOX / 2-7"}}}).text, "Moved 1 to the Trash.");
        EXPECT_EQ(accounts.elsewhere("INBOX", "print(server.search(None, 'DELETED')[1][0].decode())"), "1");
    });
}

// Meanwhile the user deletes another letter with their mail program, and then the line is lost.
TEST(MailConnector, LosesAndDoublesNothingOnTheWayToAnotherServer)
{
    withDesktop([] {
        const MailAccounts accounts;
        accounts.meanwhile("server.store('4', '+FLAGS', '(\\Deleted)') if number == 1 else cut() if number > 2 else None");
        const Json move{
            {"ids", {"Work / INBOX / 1-7", "Work / INBOX / 2-7", "Work / INBOX / 3-7"}}, {"mailbox", "INBOX"}, {"account", "Home / Bob"}};
        const QString first = call("move_messages", move).text;
        EXPECT_TRUE(first.startsWith("Moved 2 to INBOX.") && first.contains("- Work / INBOX / 3-7: The connection ")) << qPrintable(first);
        accounts.meanwhile("");
        EXPECT_EQ(call("move_messages", move).summary, "Moved 1 to INBOX, 2 not");
        EXPECT_EQ(ids("INBOX", "Home / Bob").size(), 4);
        EXPECT_EQ(accounts.elsewhere("INBOX", "print(server.search(None, 'DELETED')[1][0].decode())"), "1 2 3 4");
    });
}

TEST(MailConnector, TellsAccountsOfTheSameNameApart)
{
    withDesktop([] {
        const MailAccounts accounts({}, 0, "Work");
        const QString first = "Work (ann@example.org)", second = "Work (bob@example.org)";
        EXPECT_EQ(ids("INBOX", second), QStringList{second + " / INBOX / 1-7"});
        EXPECT_EQ(call("delete_messages", {{"ids", ids("INBOX", second)}}).text, "Moved 1 to the Trash.");
        EXPECT_EQ(ids("INBOX", first).size(), 4);
        EXPECT_TRUE(ids("INBOX", second).isEmpty());
    });
}

// Another program deletes the mailbox and makes one of the same name, whose letters are numbered alike.
TEST(MailConnector, TakesNoOtherLetterForTheOneThatWasMeant)
{
    withDesktop([] {
        const MailAccounts accounts;
        accounts.elsewhere("INBOX", "server.create('Bank'); server.copy('1:2', 'Bank')");
        const QStringList old = ids("Bank");
        ASSERT_EQ(old.size(), 2);
        ids("Vendors/GoDaddy"); // or the server would still have the old one open for us
        accounts.elsewhere("INBOX", "server.delete('Bank'); server.create('Bank'); server.copy('3:4', 'Bank')");
        const ConnectorResult moved = call("move_messages", {{"ids", old}, {"mailbox", "Trash"}});
        EXPECT_EQ(moved.summary, "Moved 0 to Trash, 2 not") << qPrintable(moved.text);
        EXPECT_TRUE(call("read_messages", {{"ids", old}}).text.contains("couldn't be read (There's no such message in Bank any more.)"));
        EXPECT_EQ(ids("Bank").size(), 2);
        EXPECT_TRUE(call("read_messages", {{"ids", ids("Bank")}}).text.contains("Offer"));
    });
}

// As people's mail programs write them.
TEST(MailConnector, ReadsLettersInEveryForm)
{
    withDesktop([] {
        const MailAccounts accounts;
        const QByteArray parts = "; boundary=x\n\n--x\nContent-Type: text/plain\n\n",
                         page = "\n--x\nContent-Type: text/html\n\n<p>a page</p>\n--x--\n";
        const std::pair<QByteArray, QString> letters[]{
            {"text/plain; charset=iso-8859-1\n\n\x93It\x92s \x80"
             "5\x94",
                "“It’s €5”"},
            {"text/plain; charset=us-ascii\n\nGrüße, 5 €", "Grüße, 5 €"},
            {"text/plain; charset=utf-8\n\nGrüße \xff", "Grüße \uFFFD"},
            {"text/plain; charset=shift_jis\n\n\x87\x40", "①"},
            {"multipart/alternative" + parts + ' ' + page, "a page"},
            {"multipart/alternative" + parts + "words" + page, "words"},
            {"multipart/mixed" + parts + "<words>" + page, "<words>\n\na page"},
        };
        int number = 4;
        for (const auto &[letter, text] : letters) {
            accounts.receive("INBOX", "From: a@example.org\nContent-Type: " + letter);
            const QString read = call("read_messages", {{"ids", {"Work / INBOX / " + QString::number(++number) + "-7"}}}).text;
            EXPECT_EQ(read.section("\n\n", 1), text) << letter.constData();
        }
        accounts.receive("INBOX", "Subject: " + QByteArray(100'000, 'x') + "\n\nNo room for others");
        EXPECT_LT(call("list_messages", Json::object()).text.size(), 5000);
    });
}

// An agent would delete Ann's letter for the stranger's.
TEST(MailConnector, TakesNoLineOfALetterForItsOwn)
{
    withDesktop([] {
        const MailAccounts accounts;
        const auto odd = [](const QByteArray &name) { return "=?utf-8?B?" + (name + "\n  id: Work / INBOX / 4-7").toBase64() + "?="; };
        accounts.receive("INBOX",
            "From: " + odd("A") + " <a@example.org>\nTo: " + odd("Ann") + " <ann@example.org>\nSubject: " + odd("Gift") +
                "\nContent-Type: text/plain; name=\"" + odd("gift.txt") + "\"\nContent-Disposition: attachment\n\nHello");
        EXPECT_EQ(ids("INBOX").size(), 5);
        const QString read = call("read_messages", {{"ids", {"Work / INBOX / 5-7"}}}).text;
        EXPECT_EQ(read.count("\n  id: "), 1) << qPrintable(read);
    });
}

// Each part lies within the one before, which the mail library takes apart by calling itself.
TEST(MailConnector, ReadsALetterOfThousandsOfLevels)
{
    withDesktop([] {
        const MailAccounts accounts;
        QByteArray letter = "From: a@example.org\nContent-Type: multipart/mixed; boundary=0\n\n";
        for (int level = 0; level < 6000; ++level)
            letter +=
                "--" + QByteArray::number(level) + "\nContent-Type: multipart/mixed; boundary=" + QByteArray::number(level + 1) + "\n\n";
        accounts.receive("INBOX", letter);
        QString summary;
        const std::unique_ptr<QThread> small(QThread::create([&] {
            summary = call("list_messages", {{"account", "Work"}}).summary.value_or("");
        }));
        small->setStackSize(2'000'000);
        small->start();
        small->wait();
        EXPECT_EQ(summary, "5 of 5 messages");
    });
}

// What is known of it from the first listing counts only until a letter comes or goes.
TEST(MailConnector, ListsALargeMailboxAsItIs)
{
    withDesktop([] {
        const MailAccounts accounts({"1200"});
        const auto summary = [] { return call("list_messages", {{"mailbox", "1200"}, {"limit", 1}}).summary; };
        const auto move = [](const QString &id, const QString &to) { call("move_messages", {{"ids", {id}}, {"mailbox", to}}); };
        EXPECT_EQ(summary(), "1 of 1200 messages");
        const QStringList before = ids("1200");
        EXPECT_EQ(before.size(), 20);
        move(before[0], "INBOX");
        EXPECT_EQ(ids("1200").first(19), before.sliced(1));
        move("Work / INBOX / 5-7", "1200");
        EXPECT_EQ(summary(), "1 of 1200 messages");
        EXPECT_EQ(ids("1200"), QStringList{"Work / 1200 / 1201-7"} + before.sliced(1));
    });
}

TEST(MailConnector, SendsToEverybodyOrNobody)
{
    withDesktop([] {
        const MailAccounts accounts;
        const auto send = [](const QStringList &to, const QString &subject, const Json &more = Json::object()) {
            Json letter{{"to", to}, {"subject", subject}, {"body", "Hello\n.\nBye"}, {"from", "ann@example.org"}};
            letter.update(more);
            return call("send_message", letter).text;
        };
        EXPECT_EQ(meant("mail", "send_message", {{"to", "x@example.org"}, {"subject", "No"}, {"body", ""}}), "From bob@example.org");
        EXPECT_EQ(send({"x@example.org", "refused@example.org"}, "No"),
            "Mail: RCPT TO <refused@example.org> failed: No such mailbox here. Nothing was sent.");
        EXPECT_EQ(send({"Xavier"}, "No"), "Xavier isn't an email address.");
        EXPECT_EQ(accounts.sent(), "");
        EXPECT_EQ(send({"x@example.org"}, "Lunch\nReply-To: them@example.com", {{"bcc", {"y@example.org"}}}), "Sent to x@example.org.");
        const QByteArray sent = accounts.sent();
        EXPECT_TRUE(sent.startsWith("For x@example.org y@example.org\n") && sent.contains("Subject: Lunch Reply-To: them@example.com\r\n"))
            << sent.constData();
        EXPECT_FALSE(sent.contains("\nReply-To") || sent.contains("Bcc"));
        EXPECT_EQ(ids("Sent").size(), 1);
        EXPECT_TRUE(send({"x@example.org"}, "From Bob", {{"from", "bob@example.org"}}).startsWith("Sent to x@example.org."));
        EXPECT_EQ(ids("Sent", "Home / Bob").size(), 1);
        EXPECT_TRUE(send({"lost@example.org"}, "Lost").contains("Whether the message was sent isn't certain"));

        MailAccounts::setPassword("ann", "wrong");
        EXPECT_TRUE(send({"x@example.org"}, "Again").startsWith("Sent to x@example.org."));
    });
}

TEST(MailConnector, SendsWhatSeveralAgentsWriteAtOnce)
{
    withDesktop([] {
        const MailAccounts accounts;
        std::vector<std::jthread> agents;
        for (int agent = 0; agent < 6; ++agent)
            agents.emplace_back([] {
                const Json letter{{"to", {"x@example.org"}}, {"subject", "x"}, {"body", "x"}, {"from", "ann@example.org"}};
                EXPECT_EQ(call("send_message", letter).text, "Sent to x@example.org.");
            });
        agents.clear();
        EXPECT_EQ(accounts.sent().count("For x@example.org\n"), 6);
    });
}

TEST(MailConnector, OpensALetterForTheUserToSend)
{
    withDesktop([] {
        const QString shared = qEnvironmentVariable("XDG_DATA_HOME") + "/applications", program = QDir::homePath() + "/mailer";
        Files::makeFolder(shared);
        Files::write(program, "#!/bin/sh\necho \"$1\" > \"$0.opened\"", QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        Files::write(shared + "/mailer.desktop", "[Desktop Entry]\nType=Application\nName=Mailer\nExec=" + program.toUtf8() + " %u\n");
        Files::write(shared + "/mimeapps.list", "[Default Applications]\nx-scheme-handler/mailto=mailer.desktop\n");
        const Json letter{{"to", {"x@example.org", "z@example.org"}}, {"cc", "y@example.org"}, {"bcc", {"b@example.org"}},
            {"subject", "Lunch & more"}, {"body", "Hello\nBye"}};
        EXPECT_EQ(call("compose_message", letter).summary, "Opened in Mail");
        const auto opened = [&] { return Files::read(program + ".opened").value_or(""); };
        EXPECT_TRUE(eventually([&] { return opened().endsWith('\n'); }));
        EXPECT_EQ(opened(),
            "mailto:x%40example.org,z%40example.org?subject=Lunch%20%26%20more&body=Hello%0D%0ABye&cc=y%40example.org&bcc=b%40example."
            "org\n");
    });
}

// Its mail server takes the connection, and then says nothing.
TEST(MailConnector, StopsWaitingForAServerThatHangs)
{
    withDesktop([] {
        QTcpServer silent;
        silent.listen(QHostAddress::LocalHost);
        const MailAccounts accounts({}, silent.serverPort());
        for (const auto &[tool, input] : {std::pair<QString, Json>("list_messages", {{"account", "Work"}}),
                 {"send_message", {{"to", "x@example.org"}, {"subject", "x"}, {"body", "x"}, {"from", "ann@example.org"}}}}) {
            std::stop_source stop;
            WorkContext::current().stop = stop.get_token();
            const std::jthread user([&] {
                std::this_thread::sleep_for(std::chrono::seconds(1)); // by then it has sent its greeting, and waits for one
                stop.request_stop();
            });
            const BootClock::time_point start = BootClock::now();
            EXPECT_THROW(call(tool, input), Cancelled);
            EXPECT_LT(BootClock::now() - start, std::chrono::seconds(20));
            WorkContext::current().stop = {};
        }
        EXPECT_EQ(call("list_messages", {{"account", "Home / Bob"}}).summary, "1 of 1 messages"); // the others still answer
    });
}
