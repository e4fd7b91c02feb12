/*
 * Asks a vendor which models it offers and brings the different answers into one kind of list. The
 * provider's name picks a function, which describes its vendor once and gets each page through the
 * same helper; that helper turns network trouble, login pages and refusals into `ListingFailure`.
 * Entries without an ID are skipped, and duplicates are removed at the end for all vendors alike.
 * Checking a key is the same listing with its result dropped, so whatever makes a listing fail
 * makes the check fail too.
 */
#include "Providers/ModelListings.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Providers/Vendors.h"
#include "Web/HTTP.h"

using namespace std::chrono_literals;
using JsonObject::integer, JsonObject::list, JsonObject::number, JsonObject::object, JsonObject::text;

namespace {

struct Vendor {
    QString provider, name; // the second as people know it
    // Differs by vendor: for Google and xAI a 400 counts as a refused key as well.
    QSet<qint64> keyStatuses; // with which it refuses a key
    QString key;
    // Only borrowed: the session must outlive the vendor that refers to it.
    HTTPSession &session;
};

}

static Json get(const Vendor &vendor, const QString &path)
{
    HTTPReply reply;
    try {
        reply = HTTP::send(
            {.url = Vendors::address(vendor.provider, path), .headers = Vendors::keyHeaders(vendor.provider, vendor.key), .silence = 30s},
            vendor.session, {2s});
    } catch (const TransportFailure &failure) {
        throw ListingFailure(vendor.name + " couldn't be reached (" + failure.message() + ").");
    }
    // A body that is no JSON becomes null instead of failing here, so that the status can still be
    // reported below.
    const Json body = JsonText::read(reply.body).value_or(Json());
    // Such a page may come with status 200, so success alone isn't enough. With a 401 or 403 it
    // doesn't count against the key either, since the vendor never saw it.
    const bool isPage = reply.body.trimmed().startsWith('<'); // of a network on the way that wants a login, or blocks the vendor
    if (reply.isSuccess() && !isPage)
        return body;
    const QString status = "HTTP " + QString::number(reply.status);
    // The vendor's own words come first, from `error.message` or from `error` as a plain text; the
    // bare status is the last resort.
    QString said = text(object(body, "error"), "message").value_or(text(body, "error").value_or(status));
    if (!vendor.key.isEmpty())
        said.replace(vendor.key, "…"); // some vendors repeat the key that they refuse
    // Shortened only after the key was replaced: cut first, a key that straddles the 300th
    // character would leave its beginning in the sentence.
    const QString detail = Text::first(said, 300);
    // The `true` marks a refused key, and only this failure carries it; callers can thus tell a
    // bad key from other trouble.
    if (!isPage && vendor.keyStatuses.contains(reply.status))
        throw ListingFailure(vendor.name + " didn't accept the key: " + detail, true);
    throw ListingFailure(vendor.name + " didn't list its models (" + status + "): " + detail);
}

// Those without a date come last, in their order.
static QList<ListedModel> newestFirst(QList<ListedModel> models)
{
    // Dated models move to the front, and the returned range begins at the first undated one. That
    // is where the sort below must end, so the undated keep the vendor's order.
    const auto undated = std::ranges::stable_partition(models, [](const ListedModel &model) { return model.made.has_value(); });
    std::stable_sort(models.begin(), undated.begin(), [](const ListedModel &left, const ListedModel &right) {
        // Models of the same moment are ordered by ID, which keeps the list the same whatever
        // order the vendor sends.
        return left.made == right.made ? left.id < right.id : left.made > right.made;
    });
    return models;
}

// The first category whose word the ID holds.
static ModelCategory categoryOf(const QString &id, const QList<std::pair<QString, ModelCategory>> &words)
{
    // The order of the pairs decides when several words fit, and letter case counts. An ID that
    // holds none of them is taken for a text model.
    for (const auto &[word, category] : words)
        if (id.contains(word))
            return category;
    return ModelCategory::Text;
}

static std::optional<qint64> contextWindow(const Json &entry, const char *name)
{
    // A missing, zero or negative number means that the size is unknown, which callers must not
    // mistake for a window of 0 tokens.
    const qint64 tokens = integer(entry, name).value_or(0);
    return tokens > 0 ? std::optional(tokens) : std::nullopt;
}

static std::optional<QDateTime> secondsIn(const Json &entry, const char *name)
{
    const std::optional<double> seconds = number(entry, name);
    // Fractions survive to the millisecond: 1700000000.5 seconds become 1700000000500
    // milliseconds, in UTC.
    return seconds ? std::optional(QDateTime::fromMSecsSinceEpoch(std::llround(*seconds * 1000), Qt::UTC)) : std::nullopt;
}

static QList<ListedModel> anthropicModels(const QString &apiKey, HTTPSession &session)
{
    const Vendor vendor{"anthropic", "Anthropic", {401, 403}, apiKey, session};
    QList<ListedModel> models;
    QString after;
    // At most five pages of up to 1000 models are asked for, so a server that always promises more
    // can't keep this going forever.
    for (int pages = 0; pages < 5; ++pages) {
        const Json page = get(vendor, "/v1/models?limit=1000" + after);
        for (const Json &entry : list(page, "data")) {
            const QString id = text(entry, "id").value_or("");
            if (id.isEmpty())
                continue;
            QStringList inputs;
            // Pairs the capability's name in the answer with the word that is kept for it. One
            // that is missing counts as not supported.
            for (const auto &[name, input] : {std::pair("image_input", "image"), std::pair("pdf_input", "pdf")})
                if (JsonObject::boolean(object(object(entry, "capabilities"), name), "supported").value_or(false))
                    inputs.append(input);
            // A missing or unreadable date is invalid, and one at or before the start of 1970 is
            // no real date; both leave the model undated, so it is sorted to the end.
            const QDateTime made = QDateTime::fromString(text(entry, "created_at").value_or(""), Qt::ISODate);
            models.append({.provider = vendor.provider,
                .id = id,
                .name = text(entry, "display_name").value_or(id),
                .inputs = inputs,
                .contextWindow = contextWindow(entry, "max_input_tokens"),
                .made = made.isValid() && made.toMSecsSinceEpoch() > 0 ? std::optional(made) : std::nullopt});
        }
        const std::optional<QString> last = text(page, "last_id");
        // Going on takes both the promise of more and an ID to go on from; without the ID the next
        // request would bring the first page again.
        if (!JsonObject::boolean(page, "has_more").value_or(false) || !last)
            break;
        // Encoded, so that an "&" in the ID doesn't begin another parameter.
        after = "&after_id=" + QUrl::toPercentEncoding(*last);
    }
    return newestFirst(models);
}

static QList<ListedModel> openAIModels(const QString &apiKey, HTTPSession &session)
{
    const Vendor vendor{"openai", "OpenAI", {401, 403}, apiKey, session};
    const Json reply = get(vendor, "/v1/models");
    QList<ListedModel> models;
    for (const Json &entry : list(reply, "data")) {
        const QString id = text(entry, "id").value_or("");
        if (id.isEmpty())
            continue;
        // The answer is read for no category, so the ID has to tell: "dall-e-3" is for images,
        // while an ID without any of these words is for text.
        const ModelCategory category =
            categoryOf(id, {{"sora", ModelCategory::Video}, {"image", ModelCategory::Image}, {"dall-e", ModelCategory::Image}});
        models.append({.provider = vendor.provider, .id = id, .name = id, .category = category, .made = secondsIn(entry, "created")});
    }
    return newestFirst(models);
}

static QList<ListedModel> googleModels(const QString &apiKey, HTTPSession &session)
{
    const Vendor vendor{"google", "Google", {400, 401, 403}, apiKey, session};
    QList<ListedModel> models;
    QString after;
    for (int pages = 0; pages < 5; ++pages) {
        const Json page = get(vendor, "/v1beta/models?pageSize=1000" + after);
        for (const Json &entry : list(page, "models")) {
            QString id = text(entry, "name").value_or("");
            // "models/abc" becomes "abc"; 7 is the length of the prefix. It has to go before the
            // check for an empty ID, since "models/" alone names nothing.
            if (id.startsWith("models/"))
                id.remove(0, 7);
            if (id.isEmpty())
                continue;
            models.append({.provider = vendor.provider,
                .id = id,
                .name = text(entry, "displayName").value_or(id),
                .category =
                    categoryOf(id, {{"veo", ModelCategory::Video}, {"lyria", ModelCategory::Music}, {"image", ModelCategory::Image}}),
                .contextWindow = contextWindow(entry, "inputTokenLimit")});
        }
        const QString next = text(page, "nextPageToken").value_or("");
        if (next.isEmpty())
            break;
        after = "&pageToken=" + QUrl::toPercentEncoding(next);
    }
    // No date is read from these entries, so there is nothing to sort by and the vendor's order
    // stays.
    return models;
}

// The first list decides whether the key is good; without the others there are fewer models.
static QList<ListedModel> xAIModels(const QString &apiKey, HTTPSession &session)
{
    const Vendor vendor{"xai", "xAI", {400, 401, 403}, apiKey, session};
    // The text models must stay first: a refused key then ends the listing at once, before the
    // other two lists are asked for.
    const QList<std::pair<QString, ModelCategory>> lists{{"language-models", ModelCategory::Text},
        {"image-generation-models", ModelCategory::Image}, {"video-generation-models", ModelCategory::Video}};
    QList<ListedModel> models;
    for (const auto &[name, category] : lists) {
        Json reply;
        try {
            reply = get(vendor, "/v1/" + name);
        } catch (const ListingFailure &) {
            // For the other lists the failure is dropped and `reply` stays null, so the loop below
            // adds nothing for them.
            if (category == ModelCategory::Text)
                throw;
        }
        for (const Json &entry : list(reply, "models")) {
            const QString id = text(entry, "id").value_or("");
            if (!id.isEmpty())
                models.append({.provider = vendor.provider,
                    .id = id,
                    .name = id,
                    .category = category,
                    .inputs = JsonObject::texts(entry, "input_modalities").value_or(QStringList()),
                    .outputs = JsonObject::texts(entry, "output_modalities").value_or(QStringList()),
                    .made = secondsIn(entry, "created")});
        }
    }
    return models;
}

QList<ListedModel> ModelListings::models(const QString &provider, const QString &apiKey, HTTPSession *session)
{
    static const QMap<QString, QList<ListedModel> (*)(const QString &, HTTPSession &)> listings{
        {"openai", openAIModels}, {"anthropic", anthropicModels}, {"google", googleModels}, {"xai", xAIModels}};
    // The name is lowered before the search, so the keys of the table must be in lower case.
    const auto listing = listings.constFind(provider.toLower());
    if (listing == listings.cend())
        throw ListingFailure(provider + " isn't a provider whose models can be listed.");
    // Used when the caller brings no session; it lives until the listing has returned, as the
    // vendor's reference needs.
    HTTPSession own;
    QList<ListedModel> models = (*listing)(apiKey, session ? *session : own);
    QSet<QString> known; // whoever answers in the vendor's place may give the same page again and again
    models.removeIf([&](const ListedModel &model) {
        const qsizetype before = known.size();
        // The category is part of the key, so an ID that stands in two of xAI's lists is kept once
        // for each. If the set didn't grow, the model was there before, and only its first entry
        // stays.
        known.insert(nameOf(model.category) + (' ' + model.id));
        return known.size() == before;
    });
    return models;
}

void ModelListings::check(const QString &provider, const QString &apiKey, HTTPSession *session)
{
    // Only an exception matters here: a listing that succeeds passes the check even when it is
    // empty.
    models(provider, apiKey, session);
}
