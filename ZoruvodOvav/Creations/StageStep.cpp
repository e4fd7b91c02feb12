#include "Creations/StageStep.h"

#include "Records/StageCheck.h"

#include <algorithm>

using Kind = StageStep::Kind;

// How many files and folders stand behind a kind's word.
static qsizetype pathsOf(Kind kind)
{
    switch (kind) {
    case Kind::Draw:
    case Kind::Install:
    case Kind::InstallSkill:
    case Kind::InstallBlueprint:
        return 1;
    case Kind::Join:
    case Kind::Digest:
    case Kind::Mix:
        return 3;
    default:
        return 2;
    }
}

StageStep StageSteps::read(const QString &line)
{
    const QStringList words = line.split(' ', Qt::SkipEmptyParts);
    StageStep step{.kind = valueNamed<Kind>(words.value(0)).value_or(Kind::Command), .line = line, .words = words.mid(1)};
    const bool fits = step.words.size() == pathsOf(step.kind) && std::ranges::all_of(step.words, StageChecks::isInside);
    return step.makesFile() || (step.kind != Kind::Command && fits) ? step : StageStep{.line = line};
}

bool StageSteps::isKnown(Kind kind)
{
    static const QList<Kind> later{Kind::Join, Kind::Inventory, Kind::Bibliography, Kind::Digest, Kind::Mix, Kind::Pdf, Kind::Tokens,
        Kind::Install, Kind::Cite};
    return !later.contains(kind);
}
