#include "Tools/Shared/ModelOffers.h"

#include "Platform/Text.h"
#include "Providers/AddedModels.h"
#include "Providers/Media/VideoRequest.h"
#include "Tools/UserQuestion.h"

static QString fileOf(const ToolContext &context)
{
    return context.models.value_or(AddedModels::file());
}

static QString askerOf(const ToolContext &context)
{
    return context.agent.isDefault() ? "The model" : context.agent.name;
}

// What models of the category make, in the reasons that the user reads.
static QString workOf(ModelCategory category)
{
    return category == ModelCategory::Image ? "pictures" : "video";
}

template <class Kind>
static QList<AddedModel> asAdded(const QList<Kind> &models, ModelCategory category)
{
    QList<AddedModel> added;
    for (const Kind &model : models)
        added.append({.provider = model.provider,
            .id = model.id,
            .name = model.name,
            .quality = model.quality,
            .category = category,
            .notes = model.use});
    return added;
}

QList<AddedModel> ModelOffers::known(ModelCategory category)
{
    switch (category) {
    case ModelCategory::Image:
        return asAdded(ImageModels::all(), category);
    case ModelCategory::Video:
        return asAdded(VideoModels::all(), category);
    case ModelCategory::Text:
    case ModelCategory::Music:
        break;
    }
    return {};
}

std::optional<AddedModel> ModelOffers::known(const QString &reference, ModelCategory category)
{
    for (const AddedModel &model : known(category))
        if (model.reference().compare(reference, Qt::CaseInsensitive) == 0)
            return model;
    return {};
}

bool ModelOffers::hasKey(const AddedModel &model, const ToolContext &context)
{
    try {
        return context.apiKey && !context.apiKey({.provider = model.provider, .id = model.id, .name = model.name}).isEmpty();
    } catch (const Failure &) {
        return false;
    }
}

bool ModelOffers::canOffer(const AddedModel &model, const ToolContext &context)
{
    const QString file = fileOf(context);
    return known(model.reference(), model.category) && !AddedModels::named(model.reference(), file) &&
        !AddedModels::declined(file).contains(model.reference().toLower()) && hasKey(model, context);
}

std::optional<AddedModel> ModelOffers::best(const QList<AddedModel> &of, ModelQuality preferred, const ToolContext &context)
{
    std::optional<AddedModel> first;
    for (const AddedModel &model : of) {
        if ((first && model.quality != preferred) || !canOffer(model, context))
            continue;
        if (model.quality == preferred)
            return model;
        first = model;
    }
    return first;
}

// What can't be written changes nothing: the model is offered again.
static void keep(const ApprovalAnswer &answer, const AddedModel &model, const QString &file)
{
    try {
        if (!answer.isNo())
            AddedModels::add(model, file);
        else if (std::holds_alternative<ApprovalAnswer::No>(answer.answer))
            AddedModels::decline(model.reference(), file);
    } catch (const Failure &) {
    }
}

bool ModelOffers::offer(const AddedModel &model, const QString &why, const ToolContext &context)
{
    if (!context.offers || !canOffer(model, context))
        return false;
    const QString file = fileOf(context), category = nameOf(model.category);
    ApprovalRequest request{.tool = "Models",
        .subject = model.reference(),
        .question = "Add " + model.name + " to your " + category + " models?",
        .preview = Text::capitalised(nameOf(model.quality)) + " · " + category + " · " + model.notes + "\n\n" + why,
        .userOnly = true,
        .offer = ModelOffer{.model = model, .why = why}};
    UserQuestion{.request = request,
        .tool = request.tool,
        .input = request.subject,
        .isSettled = [&] { return !canOffer(model, context); }, // another agent has offered it meanwhile
        .keep = [&](const ApprovalAnswer &answer) { keep(answer, model, file); }}
        .ask(context);
    return AddedModels::named(model.reference(), file).has_value();
}

void ModelOffers::settle(ModelCategory category, const QString &reference, const QString &name, const std::optional<ModelQuality> &missing,
    const ToolContext &context)
{
    if (!context.offers)
        return;
    const QString work = workOf(category), accepted = "Once it's added, it's used and you aren't asked. If you'd rather not, ";
    if (missing) {
        for (const AddedModel &model : known(category))
            if (model.quality == *missing && canOffer(model, context)) {
                offer(model,
                    askerOf(context) + " asked for " + (*missing == ModelQuality::Economic ? "an " : "a ") + nameOf(*missing) +
                        " model for " + work +
                        " here, and you've added none. Once it's added, it's used whenever the work asks for one, and you aren't asked. " +
                        "If you'd rather not, your default, " + name + ", is used.",
                    context);
                return;
            }
        return;
    }
    const std::optional<AddedModel> used = known(reference, category);
    if (!used || AddedModels::named(reference, fileOf(context)))
        return;
    if (hasKey(*used, context)) {
        offer(*used,
            "It's the model " + work + " would be made with here, and it isn't among your models. " + accepted +
                "you're asked each time it's used.",
            context);
    } else if (const std::optional<AddedModel> other = best(known(category), used->quality, context)) {
        offer(*other,
            name + ", which " + work + " would be made with here, needs a key you haven't added. " + other->name +
                " can make them, and you have a key for it. " + accepted + "nothing is made here until there's a model for " + work + '.',
            context);
    }
}

bool ModelOffers::settle(
    const QString &need, const QString &unmadeBy, const QList<AddedModel> &among, ModelQuality preferred, const ToolContext &context)
{
    const std::optional<AddedModel> model = context.offers ? best(among, preferred, context) : std::nullopt;
    if (!model)
        return false;
    const QString asker = askerOf(context);
    return offer(*model,
        asker + " needs " + need + " here, which " + unmadeBy + " can't make. " + model->name +
            " can, and you have a key for it. Once it's added, it's used whenever the work needs this, and you aren't asked. If you'd "
            "rather "
            "not, " +
            (context.agent.isDefault() ? "it" : asker) + " will find another way.",
        context);
}
