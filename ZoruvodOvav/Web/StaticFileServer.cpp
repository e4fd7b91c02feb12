#include "Web/StaticFileServer.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Web/WebAddress.h"

#include <QFileInfo>
#include <QHostInfo>
#include <QMap>
#include <QRegularExpression>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>
#include <QUrl>
#include <algorithm>
#include <numeric>

static constexpr qsizetype longestHead = 65536;
static constexpr qint64 piece = 1 << 18; // of a file, as much as waits to be sent at a time

// All servers work on one thread of their own, since browsers ask while the rest of the program is busy. It runs until the program
// ends.
static QObject *worker()
{
    static QObject *const made = [] {
        auto *thread = new QThread;
        thread->setObjectName("static-file-server");
        thread->start();
        auto *object = new QObject;
        object->moveToThread(thread);
        return object;
    }();
    return made;
}

template <class Work>
static void runOnWorker(Work work)
{
    QMetaObject::invokeMethod(worker(), work, Qt::BlockingQueuedConnection);
}

static void send(const StaticFileServer::Response &response, QTcpSocket *socket)
{
    socket->write(response.start);
    if (!response.rest)
        return socket->disconnectFromHost();
    const auto sendOn = [socket, file = response.rest, end = response.end] {
        while (file->pos() < end && socket->bytesToWrite() < piece) {
            const QByteArray bytes = file->read(std::min(piece, end - file->pos()));
            if (bytes.isEmpty()) // it was cut shorter meanwhile
                return socket->abort();
            socket->write(bytes);
        }
        if (file->pos() == end)
            socket->disconnectFromHost();
    };
    QObject::connect(socket, &QTcpSocket::bytesWritten, socket, sendOn);
    sendOn();
}

static QByteArray headOf(const QByteArray &status, const QString &type, qint64 length, const QByteArray &more = {})
{
    return "HTTP/1.1 " + status + "\r\nContent-Type: " + type.toUtf8() + "\r\nContent-Length: " + QByteArray::number(length) + more +
        "\r\nCache-Control: no-store\r\nConnection: close\r\n\r\n";
}

static StaticFileServer::Response words(const char *status, const QByteArray &body, bool withBody = true)
{
    return {headOf(status, "text/plain; charset=utf-8", body.size()) + (withBody ? body : QByteArray())};
}

static void serve(QTcpSocket *socket, const QString &root, bool onNetwork, const StaticFileServer::Gives &gives)
{
    QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    QObject::connect(socket, &QTcpSocket::readyRead, socket, [socket, root, onNetwork, gives, head = QByteArray()]() mutable {
        head += socket->readAll();
        const qsizetype end = head.indexOf("\r\n\r\n");
        if (end < 0 && head.size() > longestHead)
            return socket->abort();
        if (end < 0)
            return;
        socket->disconnect(SIGNAL(readyRead()));
        const QString request = QString::fromUtf8(head.left(end));
        send(StaticFileServer::isMeant(request, onNetwork) ? StaticFileServer::response(request, root, gives)
                                                           : words("403 Forbidden", "This computer has another name.\n"),
            socket);
    });
}

StaticFileServer::StaticFileServer(const QString &root, bool onNetwork, const Gives &gives) :
    root_(root), onNetwork_(onNetwork), gives_(gives)
{
}

StaticFileServer::~StaticFileServer()
{
    stop();
}

// On the server's thread. None when the port is taken at one of the addresses.
StaticFileServer::Listeners StaticFileServer::listen(int port) const
{
    // "localhost" is either of two addresses, and browsers try both.
    const QList<QHostAddress> addresses = onNetwork_ ? QList<QHostAddress>{QHostAddress::AnyIPv4, QHostAddress::AnyIPv6}
                                                     : QList<QHostAddress>{QHostAddress::LocalHost, QHostAddress::LocalHostIPv6};
    Listeners listeners;
    for (const QHostAddress &address : addresses) {
        auto listener = std::make_unique<QTcpServer>();
        if (!listener->listen(address, port)) {
            // A computer may have no IPv6 at all.
            if (address.protocol() == QAbstractSocket::IPv6Protocol && listener->serverError() != QAbstractSocket::AddressInUseError)
                continue;
            return {};
        }
        QObject::connect(listener.get(), &QTcpServer::newConnection, listener.get(),
            [server = listener.get(), root = root_, onNetwork = onNetwork_, gives = gives_] {
                while (QTcpSocket *socket = server->nextPendingConnection()) {
                    socket->setParent(nullptr); // it outlives the server
                    serve(socket, root, onNetwork, gives);
                }
            });
        listeners.push_back(std::move(listener));
    }
    return listeners;
}

int StaticFileServer::start(int preferred)
{
    QList<int> ports(50);
    std::iota(ports.begin(), ports.end(), preferred);
    return start(ports);
}

int StaticFileServer::start(const QList<int> &ports)
{
    Listeners listeners;
    auto port = ports.begin();
    runOnWorker([&] {
        while (port != ports.end() && (*port > 65535 || (listeners = listen(*port)).empty()))
            ++port;
    });
    if (listeners.empty())
        throw Failure(QString("There's no free port from %1 to %2.").arg(std::ranges::min(ports)).arg(std::ranges::max(ports)));
    stop();
    const std::lock_guard lock(mutex_);
    listeners_ = std::move(listeners);
    return *port;
}

void StaticFileServer::stop()
{
    Listeners listeners;
    {
        const std::lock_guard lock(mutex_);
        listeners.swap(listeners_);
    }
    if (!listeners.empty())
        runOnWorker([&] { listeners.clear(); });
}

bool StaticFileServer::isMeant(const QString &head, bool onNetwork)
{
    static const QRegularExpression host("\r\nHost:[ \t]*([^\r]*)", QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch named = host.match(head);
    if (!named.hasMatch())
        return true; // no browser
    const QString name = QUrl("http://" + named.captured(1).trimmed()).host().toLower();
    if (name == "localhost" || QHostAddress(name).isLoopback())
        return true;
    const QString own = QHostInfo::localHostName().toLower(), domain = QHostInfo::localDomainName().toLower();
    return onNetwork && (!QHostAddress(name).isNull() || name == own || name == own + ".local" || name == own + '.' + domain);
}

namespace {

struct Range {
    qint64 begin, end; // behind the last byte
};

}

// The one part of a file that a request asks for: browsers fetch films and sound in parts, to play them from any moment. Nothing when it
// asks for none, for several or for what isn't there.
static std::optional<Range> rangeIn(const QString &head, qint64 size)
{
    static const QRegularExpression asked(
        R"(\r\nRange:[ \t]*bytes=(\d*)-(\d*)[ \t]*(?=\r\n|\z))", QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = asked.match(head);
    const auto number = [&](int part) {
        bool isNumber = false;
        const qint64 value = match.captured(part).toLongLong(&isNumber);
        return isNumber ? std::optional(value) : std::nullopt;
    };
    const std::optional<qint64> first = number(1), last = number(2);
    if ((!first && !last) || (!first && !match.captured(1).isEmpty()) || (!last && !match.captured(2).isEmpty()))
        return {};
    const Range range = first ? Range{*first, last && *last < size ? *last + 1 : size} : Range{std::max<qint64>(0, size - *last), size};
    return range.begin < range.end ? std::optional(range) : std::nullopt;
}

static StaticFileServer::Response wholeOrPart(const std::shared_ptr<QFile> &file, const QString &type, const QString &head)
{
    const qint64 size = file->size();
    const QByteArray parts = "\r\nAccept-Ranges: bytes";
    const std::optional<Range> range = rangeIn(head, size);
    if (!range || !file->seek(range->begin))
        return {headOf("200 OK", type, size, parts), file, size};
    const QByteArray place = QByteArray::number(range->begin) + '-' + QByteArray::number(range->end - 1) + '/' + QByteArray::number(size);
    return {headOf("206 Partial Content", type, range->end - range->begin, parts + "\r\nContent-Range: bytes " + place), file, range->end};
}

StaticFileServer::Response StaticFileServer::response(const QString &head, const QString &root, const Gives &gives)
{
    const QStringList line = head.section("\r\n", 0, 0).split(' ', Qt::SkipEmptyParts);
    if (line.size() < 2 || (line[0] != "GET" && line[0] != "HEAD"))
        return words("405 Method Not Allowed", "Only GET and HEAD.\n");
    const bool withBody = line[0] == "GET";
    const std::optional<QString> found = file(line[1], root);
    if (found && QFileInfo(*found).isFile() && (!gives || gives(Files::resolved(*found)))) {
        const auto contents = std::make_shared<QFile>(*found);
        if (contents->open(QIODevice::ReadOnly)) { // an unreadable file is none
            Response answer = wholeOrPart(contents, contentType(*found), withBody ? head : "");
            if (!withBody)
                answer.rest.reset();
            return answer;
        }
    }
    return words("404 Not Found", "Nothing at " + line[1].toUtf8() + ".\n", withBody);
}

std::optional<QString> StaticFileServer::file(const QString &target, const QString &root)
{
    static const QRegularExpression end("[?#]");
    const std::optional<QString> path = WebAddress::decoded(target.section(end, 0, 0));
    if (!path || !path->startsWith('/') || path->contains(QChar(0)))
        return {};
    const QStringList pieces = path->split('/', Qt::SkipEmptyParts);
    if (pieces.contains(".."))
        return {};
    QString found = (QStringList(root) + pieces).join('/');
    if (QFileInfo(found).isDir())
        found += "/index.html";
    if (!QFileInfo::exists(found))
        return {};
    return Files::isAtOrIn(Files::resolved(found), Files::resolved(root)) ? std::optional(found) : std::nullopt;
}

QString StaticFileServer::contentType(const QString &file)
{
    static const QMap<QString, QString> types{
        {"html", "text/html; charset=utf-8"},
        {"htm", "text/html; charset=utf-8"},
        {"css", "text/css; charset=utf-8"},
        {"js", "text/javascript; charset=utf-8"},
        {"mjs", "text/javascript; charset=utf-8"},
        {"json", "application/json; charset=utf-8"},
        {"txt", "text/plain; charset=utf-8"},
        {"md", "text/plain; charset=utf-8"},
        {"xml", "application/xml; charset=utf-8"},
        {"svg", "image/svg+xml"},
        {"png", "image/png"},
        {"jpg", "image/jpeg"},
        {"jpeg", "image/jpeg"},
        {"gif", "image/gif"},
        {"webp", "image/webp"},
        {"avif", "image/avif"},
        {"ico", "image/x-icon"},
        {"woff", "font/woff"},
        {"woff2", "font/woff2"},
        {"ttf", "font/ttf"},
        {"otf", "font/otf"},
        {"mp4", "video/mp4"},
        {"webm", "video/webm"},
        {"mp3", "audio/mpeg"},
        {"wav", "audio/wav"},
        {"pdf", "application/pdf"},
        {"wasm", "application/wasm"},
        {"webmanifest", "application/manifest+json"},
        {"usdz", "model/vnd.usdz+zip"},
        {"glb", "model/gltf-binary"},
    };
    return types.value(QFileInfo(file).suffix().toLower(), "application/octet-stream");
}
