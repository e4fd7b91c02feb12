/*
 * Turns the fields of a video call into a checked plan, or throws a Failure with the sentence for
 * the agent. VideoPlan::of settles the model first, then length and shape, then pictures and
 * voices, and last the destination. The plan holds checked paths, while its request holds only the
 * pictures' names until readyToSend() loads them. call() gives the plan a fingerprint, and
 * permission() words the question, which differs for a clip that was already ordered.
 */
#include "MediaTools/VideoPlan.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Providers/AddedModels.h"
#include "Providers/Media/XAIVideos.h"
#include "Tools/Shared/ImageTools.h"

#include <QCryptographicHash>
#include <QFileInfo>

static QStringList textsOf(const ToolInput &input, const char *name)
{
    return JsonObject::texts(input.fields(), name).value_or(QStringList());
}

// The agent's own model comes first, then the user's, then the usual one. Few can speak, so the user's choice doesn't count there.
static void choose(VideoPlan &plan, bool speech, const std::optional<ModelQuality> &quality, const ToolContext &context)
{
    const Agent::Purpose purpose = speech ? Agent::Purpose::Speech : Agent::Purpose::Video;
    // The agent's own model ends the choice, so a quality asked for is then neither matched nor
    // reported as missing.
    if (const std::optional<VideoModel> own = VideoModels::named(context.agent.models.value(purpose))) {
        plan.request.model = *own;
        return;
    }
    // The standard model is set before the returns below, so each of them leaves the plan with a
    // model.
    plan.request.model = VideoModels::standard(speech);
    if (speech)
        return;
    const auto choice =
        AddedModels::choice(ModelCategory::Video, quality, VideoModels::named, context.models.value_or(AddedModels::file()));
    if (!choice)
        return;
    plan.request.model = choice->model;
    if (quality && !choice->isAsWanted) {
        plan.missing = quality;
        plan.note = AddedModels::note(*quality, choice->model.name, "video");
    }
}

static void setShape(VideoRequest &request, const ToolInput &input)
{
    request.seconds = 5;
    // The range is checked before the cast to int. 1 and 15 pass, 0 and 16 fail, and without the
    // field a clip lasts 5 seconds.
    if (const std::optional<qint64> seconds = JsonObject::integer(input.fields(), "seconds")) {
        if (*seconds < 1 || *seconds > 15)
            throw Failure("A clip is 1 to 15 seconds.");
        request.seconds = int(*seconds);
    }
    request.resolution = "720p";
    if (const QString resolution = input.text("resolution"); !resolution.isEmpty()) {
        if (!XAIVideos::resolutions.contains(resolution))
            throw Failure("A resolution is 480p, 720p or 1080p.");
        request.resolution = resolution;
    }
    if (const QString ratio = input.text("aspect_ratio"); !ratio.isEmpty()) {
        if (!XAIVideos::aspectRatios.contains(ratio))
            throw Failure("An aspect ratio is one of: " + XAIVideos::aspectRatios.join(", ") + '.');
        request.aspectRatio = ratio;
    }
}

static void addPictures(VideoPlan &plan, const ToolInput &input, bool speech, const ToolContext &context)
{
    VideoRequest &request = plan.request;
    // Checks one named picture and fills both places: the plan keeps the path, the request gets
    // only the file name. An absent field leaves both empty.
    const auto picture = [&](const char *name, std::optional<InputPicture> &place, std::optional<ImageInput> &sent) {
        const QString path = input.text(name);
        if (path.isEmpty())
            return;
        place = InputPicture::named(path, context);
        sent = ImageInput{.fileName = place->fileName()};
    };
    picture("first_frame", plan.firstFrame, request.firstFrame);
    const QStringList references = textsOf(input, "references");
    for (const QString &voice : textsOf(input, "voices"))
        request.voices.append(voice.toLower());
    // A last frame isn't counted here. It needs the speech model too, but it doesn't bring the
    // 720p limit below with it.
    const bool hasMore = !references.isEmpty() || !request.voices.isEmpty();
    // This comes before the last frame and the references are looked up, so without the speech
    // model the agent hears about that first and not about a bad path.
    if (!speech && (hasMore || !input.text("last_frame").isEmpty()))
        throw Failure(
            "A last frame, references and voices need the speech model: add \"use\": \"speech\" (it costs more), or leave them out.");
    picture("last_frame", plan.lastFrame, request.lastFrame);
    if (references.size() > 14 || request.voices.size() > 3)
        throw Failure("A clip takes up to 14 references and 3 voices.");
    for (const QString &reference : references) {
        // The two lists must grow together, since readyToSend() matches them by position.
        plan.references.append(InputPicture::named(reference, context));
        request.references.append({.fileName = plan.references.last().fileName()});
    }
    // This reads the resolution, so setShape() has to run before addPictures().
    if (hasMore && request.resolution == "1080p")
        throw Failure("With references or voices a clip is 720p at most.");
}

static Destination destination(const QString &named, const ToolContext &context)
{
    if (named.isEmpty())
        throw Failure("Say where to save it, in file (in this session's folder).");
    const QFileInfo asked(PathPattern::resolved(named, context.folder));
    // An mp4 ending in any case is kept; otherwise the last suffix is replaced, so clip.mov
    // becomes clip.mp4.
    const QString path = asked.suffix().toLower() == "mp4" ? asked.filePath() : asked.path() + '/' + asked.completeBaseName() + ".mp4";
    if (!ImageTools::isInFolders(path, context))
        throw Failure("Clips are saved in this session's folder (" + PathPattern::abbreviated(context.folder) +
            ") or its creations': give a path inside one.");
    return Destination::at(path, named, context);
}

VideoPlan VideoPlan::of(const ToolInput &input, const ToolContext &context)
{
    const bool speech = JsonObject::text(input.checked().fields(), "use") == "speech";
    VideoPlan plan;
    choose(plan, speech, AddedModels::quality(input.text("model")), context);
    plan.request.prompt = input.text("prompt");
    if (plan.request.prompt.isEmpty())
        throw Failure("Say what happens in the clip, in prompt.");
    setShape(plan.request, input);
    addPictures(plan, input, speech, context);
    plan.file = destination(input.text("file"), context);
    return plan;
}

QString VideoPlan::call() const
{
    // The fingerprint covers model, prompt, length, shape, target path, voices and pictures. Lists
    // go in as they stand, so the same references in another order make another call.
    Json all{request.model.reference(), request.prompt, request.seconds, request.resolution, request.aspectRatio.value_or(""), file.path};
    for (const QString &voice : request.voices)
        all.push_back(voice);
    const auto add = [&](const char *as, const InputPicture &picture) {
        // The stamp stands for the contents, so a picture that is replaced under the same path
        // changes the fingerprint without being read. If no stamp can be had, an empty one is used
        // and the call still gets its fingerprint.
        const Files::Stamp stamp = Files::stamp(picture.path).value_or(Files::Stamp());
        all.push_back(Json{as, picture.path, stamp.inode, stamp.size, stamp.modified});
    };
    if (firstFrame)
        add("first", *firstFrame);
    if (lastFrame)
        add("last", *lastFrame);
    for (const InputPicture &reference : references)
        add("reference", reference);
    return QString::fromLatin1(QCryptographicHash::hash(JsonText::ordered(all), QCryptographicHash::Sha256).toHex());
}

PermissionRequest VideoPlan::permission(bool isOrdered) const
{
    // The cost always shows two decimals, so 0.5 reads as 0.50. It stays out of the subject, which
    // is only the model's id and the resolution.
    const QString subject = request.model.id + ' ' + request.resolution, cost = QString::number(request.cost(), 'f', 2);
    QStringList lines{"→ " + PathPattern::abbreviated(file.path),
        QString("%1 · %2 seconds · %3").arg(request.model.name).arg(request.seconds).arg(request.resolution) +
            (isOrdered ? "" : " · about $" + cost)};
    if (firstFrame)
        lines.append("Starting from " + firstFrame->fileName());
    QStringList names;
    for (const InputPicture &reference : references)
        names.append(reference.fileName());
    if (!names.isEmpty())
        lines.append("Keeping to " + names.join(", "));
    if (!request.voices.isEmpty())
        lines.append("Voices: " + request.voices.join(", "));
    lines += {"", request.prompt};
    const PermissionRequest asked{.tool = "Video",
        .subject = subject,
        .actions = {{{subject}}},
        .question = isOrdered ? "Take the clip that this call has ordered before? It costs nothing more."
                              : "Make this clip? It costs about $" + cost + '.',
        .preview = lines.join('\n'),
        .wideRules = {"Video(" + request.model.id + " *)"}};
    // For a clip ordered before, the request is returned as built, without passing through the
    // destination.
    return isOrdered ? asked : file.with(asked);
}

VideoRequest VideoPlan::readyToSend() const
{
    // The pictures go into a copy, so the plan itself keeps only their names. Loading them can
    // throw if a file has gone since the plan was made.
    VideoRequest ready = request;
    if (firstFrame)
        ready.firstFrame = firstFrame->toChange();
    if (lastFrame)
        ready.lastFrame = lastFrame->toChange();
    for (qsizetype at = 0; at < references.size(); ++at)
        ready.references[at] = references[at].toKeepTo();
    return ready;
}
