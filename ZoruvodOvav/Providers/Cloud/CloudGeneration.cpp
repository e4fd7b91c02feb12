/*
 * Runs one generation on the hosted service and settles what became of it. A document is uploaded
 * first and its file id goes into the request; the answer is then read as an event stream into a
 * `CloudEvents`, which gathers the text and the job. Under private membership, a picture that is
 * still being made is asked for at intervals. When the stream ends without a job, or fails in a
 * way that leaves the result open, the job is looked up by its key. What stays unknown is returned
 * as pending under that key, so that it can be asked for later.
 */
#include "Platform/Json.h"
#include "Providers/Cloud/CloudClient.h"
#include "Providers/Cloud/CloudEvents.h"

#include <QStringDecoder>

using namespace std::chrono_literals;

static void require(bool holds, CloudFailure::Reason otherwise = CloudFailure::InvalidResponse)
{
    if (!holds)
        throw CloudFailure(otherwise);
}

static bool isUTF8(const QByteArray &bytes)
{
    // The decoder learns of an error only by decoding, so the text is made and then left unused.
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString text = decoder(bytes);
    return !decoder.hasError();
}

// Sends up the user's document or else the sample, for a text request without a turn. The limit of
// 4096 bytes counts the document itself; the base64 text made from it may have up to 5464
// characters.
QString CloudClient::upload(const CloudInput &input, const QString &access) const
{
    static const QByteArray sample = "Synthetic report. The observatory recorded three clear nights.";
    require(input.service == CloudService::Intelligence && !input.turn, CloudFailure::Rejected);
    // Only the production service takes the user's own documents.
    require(!input.document || (!input.sampleDocument && isProduction()), CloudFailure::Rejected);
    const QByteArray document = input.document.value_or(sample);
    require(!document.isEmpty() && document.size() <= 4096 && isUTF8(document), CloudFailure::Rejected);
    const Json body{{"media", "text/plain"}, {"data", document.toBase64().toStdString()}};
    const QString id = request("POST", "files", body, {.access = access}).get<QString>("id");
    // The id goes into the generation and later into the removal, so one of another form ends the
    // work before anything is generated.
    require(fileID(id));
    return id;
}

CloudOutcome CloudClient::generate(const CloudInput &input, const QUuid &key, const CloudAccess &access, const CloudUpdate &update) const
{
    if (!input.sampleDocument && !input.document)
        return stream(input, {}, key, access, update);
    const QString token = access(), file = upload(input, token);
    // Is made only when the upload has succeeded, and removes the file on every way out of here,
    // also when `stream` throws. The thread gets copies of all it needs, since it may outlive this
    // object and the client.
    struct Remove {
        const CloudClient &client;
        const QString token, file;
        ~Remove()
        {
            // By itself, since the work may have been stopped; the file then expires if it can't be removed.
            std::thread([client = client, token = token, file = file] {
                try {
                    client.remove(file, token);
                } catch (const CloudFailure &) {
                }
            }).detach();
        }
    } remove{*this, token, file};
    return stream(input, file, key, access, update);
}

// Reads the answer until the generation is settled or the stream ends.
static void read(HTTPExchange &exchange, CloudEvents &events, const CloudUpdate &update)
{
    // Counts the bytes of the whole answer. With 250,000 received and a piece of 10,000, the first
    // 6,000 are still read as lines; then 260,000 exceeds the limit, unless one of those lines
    // finished the generation.
    constexpr qsizetype most = 256'000;
    QByteArray rest;
    for (qsizetype received = 0; std::optional<QByteArray> piece = exchange.read();) {
        const qsizetype room = most - received;
        received += piece->size();
        rest += piece->left(room);
        qsizetype begin = 0;
        // Only whole lines are handed on. A piece may end in the middle of a line, or of a
        // character, and that tail waits in `rest` for the next piece.
        for (qsizetype end; (end = rest.indexOf('\n', begin)) >= 0; begin = end + 1) {
            QByteArray line = rest.mid(begin, end - begin);
            if (line.endsWith('\r'))
                line.chop(1);
            if (events.line(line) && update)
                update(events.text);
            if (events.finished)
                return;
        }
        rest.remove(0, begin);
        // Comes after the lines were read, so that a generation that finished within the limit
        // counts. It also keeps `room` from becoming negative in the next round.
        require(received <= most);
    }
}

CloudOutcome CloudClient::stream(const CloudInput &input, const std::optional<QString> &file, const QUuid &key, const CloudAccess &access,
    const CloudUpdate &update) const
{
    Json body{{"service", nameOf(input.service)}};
    if (!input.turn)
        body["prompt"] = input.prompt;
    if (file)
        body["file_id"] = *file;
    HTTPRequest request = makeRequest("POST", "generations", body, {.access = access(), .key = text(key)});
    // The closing brace is cut off and put back behind the new member. The comma is right because
    // "service" is always there before it.
    if (input.turn) // is JSON already, and may be large
        request.body = request.body.chopped(1) + ",\"agent\":" + input.turn->data + '}';
    request.silence = 55s;
    // `read` does its own counting of the bytes.
    request.sizeLimit.reset();
    request.headers["Accept"] = "text/event-stream";
    // The last point at which a stop leaves as `Cancelled`. After the request has gone out, a stop
    // is answered with a pending outcome instead.
    throwIfCancelled();

    CloudEvents events{.key = key, .service = input.service, .offered = input.turn ? input.turn->names : QSet<QString>()};
    // From here on it may be done and paid for. It is never sent again; the service is asked what became of it.
    try {
        try {
            HTTPExchange exchange(*session_, request);
            HTTPResponse response = exchange.response();
            if (response.status != 200) {
                // The body of a refusal is gathered for `checked`. A piece may go beyond the 8192
                // bytes, hence the cut afterwards.
                while (std::optional<QByteArray> piece = response.body.size() < 8192 ? exchange.read() : std::nullopt)
                    response.body += *piece;
                response.body.truncate(8192);
                if (response.status == 408) // whoever stands between has given up waiting; the service may go on
                    throw CloudFailure(CloudFailure::Unavailable);
                checked(response, "generations");
                // A status other than 200 that `checked` lets through still brings no event
                // stream.
                throw CloudFailure(CloudFailure::InvalidResponse);
            }
            require(response.header("Content-Type").section(';', 0, 0).trimmed().toLower() == "text/event-stream");
            read(exchange, events, update);
        } catch (const TransportFailure &) {
            throw CloudFailure(CloudFailure::Unavailable);
        }
        const auto isAtWork = [](const CloudJob &job) { return job.state == CloudJob::State::Reserved; };
        // A job that the stream has named is the answer, except for a picture under private
        // membership that is only reserved; that one is waited for below.
        if (events.job && (input.service != CloudService::ImageGeneration || !privateMembership() || !isAtWork(*events.job)))
            return {CloudOutcome::Result{*events.job, events.text}};
        if (events.job) {
            // 2 + 3 + 5 + 30 × 6 seconds: 33 questions over at least 190 seconds, after which the
            // job is left pending.
            QList<std::chrono::seconds> waits{2s, 3s, 5s};
            waits.append(QList<std::chrono::seconds>(30, 6s));
            int failures = 0;
            for (const std::chrono::seconds wait : waits) {
                sleepFor(wait);
                CloudOutcome outcome;
                try {
                    outcome = inspect(key, access());
                } catch (const CloudFailure &failure) {
                    // The picture is being made all the same.
                    const bool mayPass = failure.reason == CloudFailure::Unavailable || failure.reason == CloudFailure::RateLimited;
                    // Counts all failures of this wait, not only those in a row: three are passed
                    // over, the fourth ends it. Since a job is known by then, the handler below
                    // doesn't throw it on but lets the job be looked up once more.
                    if (!mayPass || ++failures > 3)
                        throw;
                    continue;
                }
                const CloudJob &job = std::get<CloudOutcome::Result>(outcome.what).job;
                require(job.service == input.service);
                if (!isAtWork(job))
                    return outcome;
            }
            return {CloudOutcome::Pending{key}};
        }
    } catch (const Cancelled &) {
        return {CloudOutcome::Pending{key}};
    } catch (const CloudFailure &failure) {
        // A clear refusal before any job was named means that there is nothing to look up. After a
        // lost or unreadable answer the generation may be running all the same, so the key is
        // asked for.
        const bool isRefused = failure.reason != CloudFailure::Unavailable && failure.reason != CloudFailure::InvalidResponse;
        if (isRefused && !events.job)
            throw;
    }

    try {
        const CloudOutcome outcome = inspect(key, access());
        const CloudJob &job = std::get<CloudOutcome::Result>(outcome.what).job;
        if (job.service == input.service)
            return {CloudOutcome::Result{job, QString()}}; // what came of it may be a part only
    } catch (const CloudFailure &failure) {
        // These two concern the account, and `CloudSession::work` acts on an expired sign-in.
        // After any other failure the job is simply not known yet.
        if (failure.reason == CloudFailure::Expired || failure.reason == CloudFailure::Restricted)
            throw;
    } catch (const Cancelled &) {
    }
    return {CloudOutcome::Pending{key}};
}

CloudOutcome CloudClient::inspect(const QUuid &key, const QString &access) const
{
    const CloudReply reply = request("GET", "generations/" + text(key), {}, {.access = access});
    return {CloudOutcome::Result{CloudEvents::jobOf(reply, key)}};
}
