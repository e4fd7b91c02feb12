#include "Providers/Providers.h"

#include "Providers/AddedModels.h"
#include "Providers/Anthropic.h"
#include "Providers/Cloud/CloudInference.h"
#include "Providers/Google.h"
#include "Providers/Local.h"
#include "Providers/OpenAI.h"

#include <algorithm>

const QList<const Provider *> &Providers::all()
{
    static const OpenAI openAI;
    static const Anthropic anthropic;
    static const Google google;
    static const Local local;
    static const QList<const Provider *> all{&openAI, &anthropic, &google, &local};
    return all;
}

const Provider *Providers::named(const QString &name)
{
    static const CloudInference cloud;
    const QString lower = name.toLower();
    if (lower == cloud.name())
        return &cloud;
    const auto found = std::ranges::find(all(), lower, &Provider::name);
    return found == all().end() ? nullptr : *found;
}

QList<Model> Providers::models()
{
    QList<Model> builtIn;
    for (const Provider *provider : all())
        builtIn.append(provider->models());
    return AddedModels::joined(builtIn);
}

std::optional<Model> Providers::model(const QString &reference)
{
    const auto isMeant = [&](const QString &name) { return name.compare(reference, Qt::CaseInsensitive) == 0; };
    for (const Model &model : models())
        if (isMeant(model.reference()) || isMeant(model.id))
            return model;
    if (isMeant(CloudInference::text().reference()))
        return CloudInference::text();
    const Provider *provider = named(reference);
    return provider && !provider->models().isEmpty() ? std::optional(provider->models().first()) : std::nullopt;
}
