#pragma once

#include "Records/Creation.h"
#include "Tools/ToolContext.h"

// What a model of another vendor says of a stage, before the user is asked to approve it.
struct StageOpinion {
    std::optional<Model> reviewer; // nothing when nobody was asked, or no answer came
    QStringList notes;
    QString whyNot; // for the user; may be empty

    // Never fails: it helps the user to decide, and no more.
    static StageOpinion on(const Blueprint::Stage &stage, const Creation &creation, const Blueprint &blueprint, const ToolContext &context);
};
