#pragma once

#include "Tools/ToolContext.h"

// Offers the user a model that a task needs and that they haven't added, if it is one that is known here and they have a key for it. A yes
// adds it to their models; a no is remembered, and the model isn't offered again. Nothing here fails: an offer that can't be made is none.
// What waits for the user's answer ends with `Cancelled` when the work is stopped, which is no answer.
namespace ModelOffers {

// The models of pictures or clips that can be offered; there are none of the other categories.
QList<AddedModel> known(ModelCategory category);
// By its reference, in any letter case.
std::optional<AddedModel> known(const QString &reference, ModelCategory category);

// Whether the user has a key for it. A keyring that is locked or refuses counts as none.
bool hasKey(const AddedModel &model, const ToolContext &context);
// Whether it is known, neither added nor declined, and has a key.
bool canOffer(const AddedModel &model, const ToolContext &context);
// Of those that can be offered, the first of that quality, else the first.
std::optional<AddedModel> best(const QList<AddedModel> &of, ModelQuality preferred, const ToolContext &context);

// Asks the user. True when they have the model now.
bool offer(const AddedModel &model, const QString &why, const ToolContext &context);

// To be called while a call is prepared, with the model that it would use and, when the call asked for a quality that the user has no
// model of, that quality. Offers what is missing; what the call uses is to be chosen anew afterwards.
void settle(ModelCategory category, const QString &reference, const QString &name, const std::optional<ModelQuality> &missing,
    const ToolContext &context);
// Offers the best of some models because the work needs something ("an SVG") that the named model can't make. True when the user has it
// now.
bool settle(
    const QString &need, const QString &unmadeBy, const QList<AddedModel> &among, ModelQuality preferred, const ToolContext &context);

}
