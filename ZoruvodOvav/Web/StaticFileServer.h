#pragma once

#include <QFile>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

class QTcpServer;

// Shows the files of one folder to browsers, one request for each connection. Nothing outside the folder is ever given out.
class StaticFileServer {
public:
    // Whether a file may be given out. It is asked on the server's own thread.
    using Gives = std::function<bool(const QString &file)>;

    // Other computers see the files too when it is on the network.
    StaticFileServer(const QString &root, bool onNetwork, const Gives &gives = {});
    ~StaticFileServer();

    // Takes the first free port of the 50 from the preferred one on, and returns it.
    int start(int preferred);
    // The same of these ports, the best first.
    int start(const QList<int> &ports);
    // No new connection is taken; those that are open get their answer.
    void stop();

    // What the head of a request is answered with.
    struct Response {
        QByteArray start;
        std::shared_ptr<QFile> rest{}; // which may be larger than the memory; open where it begins, or none
        qint64 end = 0; // of the rest, in the file
    };
    static Response response(const QString &head, const QString &root, const Gives &gives = {});
    // Whether a request names this computer. A page elsewhere may give its own name this computer's address, and read what is answered.
    static bool isMeant(const QString &head, bool onNetwork);
    // The file that a request asks for.
    static std::optional<QString> file(const QString &target, const QString &root);
    static QString contentType(const QString &file);

private:
    using Listeners = std::vector<std::unique_ptr<QTcpServer>>;
    Listeners listen(int port) const;

    const QString root_;
    const bool onNetwork_;
    const Gives gives_;
    std::mutex mutex_;
    Listeners listeners_; // one for each kind of address
};
