#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Web/HTTPSession.h"
#include "Web/StaticFileServer.h"

#include <QDir>
#include <QHostInfo>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>

class StaticFileServerTest : public testing::Test {
protected:
    StaticFileServerTest()
    {
        QDir(home.path()).mkpath("site/docs");
        QDir(home.path()).mkpath("site/empty");
        Files::write(home.filePath("secret.txt"), "secret");
        Files::write(root + "/index.html", "home");
        Files::write(root + "/docs/index.html", "docs");
        Files::write(root + "/a b.TXT", "text");
        QFile::link(home.filePath("secret.txt"), root + "/out.txt");
        QFile::link(root + "/a b.TXT", root + "/in");
        ::mkfifo(QFile::encodeName(root + "/pipe").constData(), 0600);
    }

    QByteArray answer(const QByteArray &request) const
    {
        const StaticFileServer::Response response = StaticFileServer::response(request, root);
        return response.start + (response.rest ? response.rest->readAll() : QByteArray());
    }

    const QTemporaryDir home;
    const QString root = home.filePath("site");
};

TEST_F(StaticFileServerTest, AnswersWithFilesOfItsFolderAlone)
{
    const QByteArray plain = "text/plain; charset=utf-8", page = "text/html; charset=utf-8";
    struct Case {
        QByteArray request, status, type, body;
    };
    for (const Case &which : QList<Case>{
             {"GET / HTTP/1.1", "200 OK", page, "home"},
             {"GET /docs", "200 OK", page, "docs"},
             {"GET /a%20b.TXT?v=2#top HTTP/1.1\r\nHost: x", "200 OK", plain, "text"},
             {"GET /in HTTP/1.1", "200 OK", "application/octet-stream", "text"},
             {"GET /empty HTTP/1.1", "404 Not Found", plain, "Nothing at /empty.\n"},
             {"GET /../secret.txt HTTP/1.1", "404 Not Found", plain, "Nothing at /../secret.txt.\n"},
             {"GET /docs/%2E%2e%2f../secret.txt HTTP/1.1", "404 Not Found", plain, "Nothing at /docs/%2E%2e%2f../secret.txt.\n"},
             {"GET /out.txt HTTP/1.1", "404 Not Found", plain, "Nothing at /out.txt.\n"},
             {"GET /pipe HTTP/1.1", "404 Not Found", plain, "Nothing at /pipe.\n"},
             {"GET /%zz HTTP/1.1", "404 Not Found", plain, "Nothing at /%zz.\n"},
             {"GET /index.html%00.txt HTTP/1.1", "404 Not Found", plain, "Nothing at /index.html%00.txt.\n"},
             {"GET http://host/ HTTP/1.1", "404 Not Found", plain, "Nothing at http://host/.\n"},
             {"get / HTTP/1.1", "405 Method Not Allowed", plain, "Only GET and HEAD.\n"},
             {"GET", "405 Method Not Allowed", plain, "Only GET and HEAD.\n"},
         })
        EXPECT_EQ(QString(answer(which.request)),
            QString("HTTP/1.1 " + which.status + "\r\nContent-Type: " + which.type + "\r\nContent-Length: " +
                QByteArray::number(which.body.size()) + (which.status == "200 OK" ? "\r\nAccept-Ranges: bytes" : "") +
                "\r\nCache-Control: no-store\r\nConnection: close\r\n\r\n" + which.body));
    EXPECT_TRUE(answer("HEAD / HTTP/1.1")
                    .endsWith("Content-Length: 4\r\nAccept-Ranges: bytes\r\nCache-Control: no-store\r\nConnection: close\r\n\r\n"));
}

TEST_F(StaticFileServerTest, GivesTheOnePartOfAFileThatIsAskedFor)
{
    Files::write(root + "/film.mp4", "0123456789");
    StaticFileServer server(root, false);
    const QUrl address(QString("http://127.0.0.1:%1/film.mp4").arg(server.start(18470)));
    const std::tuple<const char *, int, const char *, const char *> cases[] = {
        {"bytes=2-4", 206, "234", "bytes 2-4/10"},
        {"bytes=7-", 206, "789", "bytes 7-9/10"},
        {"bytes=-2", 206, "89", "bytes 8-9/10"},
        {"bytes=-20", 206, "0123456789", "bytes 0-9/10"},
        {"bytes=8-99", 206, "89", "bytes 8-9/10"},
        {"bytes=10-", 200, "0123456789", ""},
        {"bytes=4-2", 200, "0123456789", ""},
        {"bytes=0-1,3-4", 200, "0123456789", ""},
        {"bytes=99999999999999999999-", 200, "0123456789", ""},
        {"bytes=-", 200, "0123456789", ""},
    };
    for (const auto &[range, status, body, place] : cases) {
        const HTTPResponse answer = HTTPSession().send({.url = address, .headers = {{"Range", range}}});
        EXPECT_EQ(answer.status, status) << range;
        EXPECT_EQ(answer.text(), body) << range;
        EXPECT_EQ(answer.header("Content-Range"), place) << range;
    }
}

TEST_F(StaticFileServerTest, SendsAFilmWholeWhileOthersAreAnswered)
{
    QByteArray film;
    for (int number = 0; film.size() < 9'000'000; ++number)
        film += QByteArray::number(number) + ' ';
    Files::write(root + "/film.mp4", film);
    StaticFileServer server(root, false);
    const QString address = QString("http://127.0.0.1:%1/").arg(server.start(18420));
    QTcpSocket slow;
    slow.setReadBufferSize(1000);
    slow.connectToHost("127.0.0.1", quint16(QUrl(address).port()));
    slow.write("GET /film.mp4 HTTP/1.1\r\n\r\n");
    ASSERT_TRUE(slow.waitForReadyRead());
    EXPECT_EQ(HTTPSession().send({.url = QUrl(address + "docs")}).text(), "docs");
    EXPECT_EQ(HTTPSession().send({.url = QUrl(address + "film.mp4")}).text(), film);
}

// A page elsewhere may give its own name this computer's address.
TEST_F(StaticFileServerTest, AnswersOnlyToThisComputersNames)
{
    struct Case {
        QByteArray host;
        bool here, onNetwork;
    };
    const QByteArray own = QHostInfo::localHostName().toUtf8();
    for (const auto &[host, here, onNetwork] : QList<Case>{
             {"localhost:8420", true, true},
             {"127.0.0.1:8420", true, true},
             {"[::1]:8420", true, true},
             {"LocalHost", true, true},
             {"192.0.2.2:8420", false, true},
             {own + ":8420", false, true},
             {own + ".local", false, true},
             {"evil.test:8420", false, false},
             {"localhost.evil.test", false, false},
             {own + ".evil.test", false, false},
             {"", false, false},
         }) {
        const QString head = "GET / HTTP/1.1\r\nAccept: */*\r\nhost: " + host;
        EXPECT_EQ(StaticFileServer::isMeant(head, false), here) << host.constData();
        EXPECT_EQ(StaticFileServer::isMeant(head, true), onNetwork) << host.constData();
    }
    StaticFileServer server(root, false);
    const QUrl address(QString("http://localhost:%1/docs").arg(server.start(18470)));
    EXPECT_EQ(HTTPSession().send({.url = address, .headers = {{"Host", "evil.test"}}}).status, 403);
}

TEST_F(StaticFileServerTest, ListensOnTheFirstPortThatIsFreeOnBothLocalAddresses)
{
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHostIPv6) || other.listen(QHostAddress::LocalHost));
    StaticFileServer server(root, false);
    const int port = server.start(other.serverPort());
    EXPECT_GT(port, other.serverPort());
    const auto get = [&](const char *host) {
        return HTTPSession().send({.url = QUrl(QString("http://%1:%2/docs").arg(host).arg(port))}).text();
    };
    EXPECT_EQ(get("127.0.0.1"), "docs");
    EXPECT_EQ(get(other.serverAddress() == QHostAddress::LocalHostIPv6 ? "[::1]" : "localhost"), "docs");
    server.stop();
    EXPECT_THROW(get("127.0.0.1"), Failure);
    EXPECT_THROW(StaticFileServer(root, false).start(65536), Failure);
}
