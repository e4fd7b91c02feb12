/*
 * Offers the hosted models to the program as a provider, for chats, single generations and
 * pictures. A generation goes through the route's `perform`, and a failure or an unfinished job
 * becomes a `Failure` with a sentence for the user. A picture takes two pieces of work, the
 * generation and then the download of its output, and only the download is repeated.
 */
#include "Providers/Cloud/CloudInference.h"

#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Providers/AddedModels.h"
#include "Providers/Cloud/CloudConversation.h"
#include "Providers/Cloud/CloudFailure.h"
#include "Web/HTTP.h"

const Model &CloudInference::text()
{
    static const AddedModel &hosted = CloudRouting::model(CloudService::Intelligence);
    // The service says how many messages it takes, not how many tokens. With this window, main chats are folded in time.
    static const Model model{.provider = hosted.provider, .id = hosted.id, .name = hosted.name, .contextWindow = 250'000};
    return model;
}

const ImageModel &CloudInference::image()
{
    static const AddedModel &hosted = CloudRouting::model(CloudService::ImageGeneration);
    static const ImageModel model{hosted.provider, hosted.id, hosted.name, "Text to PNG", ModelQuality::Standard};
    return model;
}

std::unique_ptr<ProviderConversation> CloudInference::conversation(
    const QString &, const Model &, const QList<ToolDefinition> &tools, const QString &instructions, const QList<Json> &history) const
{
    return std::make_unique<CloudConversation>(history, AddedModels::file(), instructions, tools);
}

// Returns only a completed job of the service that was asked for; every other end throws.
CloudOutcome::Result CloudInference::generate(
    const CloudInput &input, const std::optional<CloudRouting::Route> &route, const CloudUpdate &update)
{
    if (!route || !route->services.contains(input.service))
        throw Failure("Enable Pellar Cloud in AIs to continue.");
    // Counts bytes of UTF-8, not letters: 2,048 letters of two bytes each just fit. A turn isn't
    // measured here.
    if (!input.turn && input.prompt.toUtf8().size() > 4096)
        throw Failure("Shorten the message for this Cloud sandbox.");
    throwIfCancelled();
    const CloudOutcome outcome = [&] {
        try {
            // Each call makes its own key, so calling again starts another generation. That is why
            // a pending one is reported as such and not retried.
            return route->perform({CloudWork::Generate{input, QUuid::createUuid(), update}});
        } catch (const CloudFailure &failure) {
            throw Failure(failure.reason == CloudFailure::Busy ? "Pellar Cloud is busy. Wait for the current request to finish."
                                                               : "Check your sign-in and weekly usage in AIs → Pellar Cloud.");
        } catch (const Failure &) {
            throw Failure("Check your sign-in and weekly usage in AIs → Pellar Cloud.");
        }
    }();
    throwIfCancelled();
    const auto *result = std::get_if<CloudOutcome::Result>(&outcome.what);
    // Either there is no result at all or its job isn't settled yet.
    if (!result || result->job.pending())
        throw Failure("This request is pending. Check its status in AIs → Pellar Cloud before retrying.");
    if (result->job.state != CloudJob::State::Completed || result->job.service != input.service)
        throw Failure("Pellar Cloud couldn’t complete this request.");
    return *result;
}

// The picture is paid for by now, so whoever got no answer asks again.
static CloudOutcome download(const QString &file, const CloudRouting::Perform &perform)
{
    const CloudWork work{CloudWork::Preview{file}};
    // One try before each pause and a last one behind the loop, whose failure goes to the caller.
    // Only `Unavailable` is worth another try; other failures leave at once.
    for (const std::chrono::milliseconds pause : HTTP::retryPauses) {
        try {
            return perform(work);
        } catch (const CloudFailure &failure) {
            if (failure.reason != CloudFailure::Unavailable)
                throw;
        }
        sleepFor(pause);
    }
    return perform(work);
}

ImageResult CloudInference::make(const ImageRequest &request, const std::optional<CloudRouting::Route> &route)
{
    if (!route || !request.images.isEmpty() || request.format != ImageRequest::Format::PNG || request.markup)
        throw Failure("Pellar Cloud Image needs a text prompt and PNG output.");
    // Stands outside the `try`, so its failures keep their own sentences and aren't taken for a
    // failed download.
    const CloudJob job = generate({.service = CloudService::ImageGeneration, .prompt = request.prompt}, route).job;
    try {
        // A job without an output has nothing to download and ends with the sentence below.
        const CloudOutcome outcome = job.output ? download(*job.output, route->perform) : CloudOutcome();
        if (const auto *image = std::get_if<CloudOutcome::Image>(&outcome.what))
            return {.data = image->data, .format = ImageRequest::Format::PNG};
    } catch (const CloudFailure &) {
    } catch (const Failure &) {
    }
    throw Failure("The Cloud image couldn't be downloaded. It's paid for, and can be fetched in AIs.");
}
