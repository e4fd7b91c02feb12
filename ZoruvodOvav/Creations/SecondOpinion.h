#pragma once

#include "Records/Creation.h"
#include "Tools/ToolContext.h"

// Another model looks at what a stage made, before the user is asked to approve it.
namespace SecondOpinion {

// What it is shown. `earlier` is what it said of the version before this one.
Material material(const Blueprint::Stage &stage, const Creation &creation, const Blueprint &blueprint, const QStringList &earlier);

// The files that it isn't shown to their end, for want of room or because nobody can read them.
QStringList leftOut(const Blueprint::Stage &stage, const Creation &creation);

// Its reply. Fails when it gives none.
QString ask(const Material &material, const Model &model, const QString &apiKey, const ToolContext &context);

// What it wants mended first; none when there is nothing to mend.
QStringList notes(const QString &reply);

}
