#pragma once

#include "Platform/JsonName.h"
#include "Providers/ToolStep.h"

// The tool steps of a session as its file keeps them.
namespace ToolSteps {

Json json(const ToolStep &step);
// Nothing when it doesn't say which tool ran in which turn.
std::optional<ToolStep> read(const Json &json);

// The steps of the turns that remain when `added` entries have taken the place of the transcript's first `replaced`.
QList<ToolStep> kept(const QList<ToolStep> &steps, qint64 replaced, qint64 added);
// All steps, when the whole transcript gave way to a summary: they stand at that.
QList<ToolStep> summedUp(QList<ToolStep> steps);
}
