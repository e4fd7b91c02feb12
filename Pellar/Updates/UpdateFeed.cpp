#include "Updates/UpdateFeed.h"

#include "PellarUpdater/UpdatePolicy.h"
#include "Platform/Trouble.h"
#include "Platform/WholeWrite.h"
#include "Web/HTTPSession.h"

#include <QFile>

using namespace std::chrono_literals;

constexpr qint64 mostOfManifest = (1 << 20) - 1;

// Nothing is asked for anywhere else, whatever a manifest or a redirect says.
static HTTPRequest requestFor(const QString &address, std::chrono::milliseconds within)
{
    UpdatePolicy::current().validateTransport(address);
    return {.url = QUrl(address), .silence = 30s, .whole = within, .follows = [](const QUrl &next) {
                return troubleWith([&] { UpdatePolicy::current().validateTransport(next.toString(QUrl::FullyEncoded)); }).isEmpty();
            }};
}

std::optional<UpdateManifest> UpdateFeed::fetchManifest()
{
    HTTPSession session;
    HTTPRequest request = requestFor(UpdatePolicy::current().feed, 300s);
    request.sizeLimit = mostOfManifest;
    HTTPResponse response;
    try {
        response = session.send(request);
    } catch (const TransportFailure &failure) {
        if (failure.code() == TransportFailure::Code::DataLengthExceedsMaximum)
            throw Failure("The update server sent too much to be a manifest.");
        throw;
    }
    if (response.status == 404)
        return {};
    if (response.status != 200)
        throw Failure(QString("The update server answered with an error (HTTP %1).").arg(response.status));
    return UpdateManifest::decode(response.body);
}

void UpdateFeed::downloadArchive(
    const UpdateManifest &manifest, const QString &file, const std::function<void(std::optional<double>)> &onProgress)
{
    HTTPSession session;
    HTTPExchange exchange(session, requestFor(manifest.url, 1h)); // for slow lines
    if (exchange.response().status != 200)
        throw Failure(QString("The download failed (HTTP %1).").arg(exchange.response().status));
    const double size = exchange.response().header("Content-Length").toDouble();
    QFile archive(file);
    bool isWritten = archive.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered);
    if (size < 1)
        onProgress({});
    double told = -1;
    while (isWritten) {
        const std::optional<QByteArray> piece = exchange.read();
        if (!piece)
            return;
        isWritten = writeWhole(archive, piece->constData(), piece->size());
        const double done = size < 1 ? told : std::min(archive.pos() / size, 1.0);
        if (done >= told + 0.01 || (done == 1 && told < 1))
            onProgress(told = done);
    }
    throw Failure(QString("The download couldn't be kept: %1.").arg(archive.errorString()));
}
