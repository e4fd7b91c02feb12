#include "AgentTools/StageResults.h"

#include "Creations/Kinds/Connectors/ConnectorKit.h"
#include "Creations/Services.h"
#include "Formats/PathPattern.h"
#include "Platform/Files.h"

QString StageResults::aboutReplaced(const ReplacedFiles &replaced, const Creation &creation)
{
    if (replaced.names.isEmpty())
        return {};
    const QString names = replaced.names.join(", ");
    QStringList places, texts = replaced.names;
    texts.removeIf([&](const QString &name) { return replaced.copies.contains(name); });
    if (!replaced.copies.isEmpty())
        places.append("it's kept in " + replaced.copies.values().join(", ") + " (read_document reads it)" + (texts.isEmpty() ? "." : ""));
    if (!texts.isEmpty() && !replaced.savePoint.isEmpty())
        places.append("it's kept in the history: git -C " + PathPattern::abbreviated(creation.folder) + " show " + replaced.savePoint +
            ':' + texts.first());
    const bool isOne = replaced.names.size() == 1;
    return "\n\nThe user (or another program) had changed " + names + " by hand. " + (isOne ? "It was" : "They were") +
        " put together again from the creation's own files, so that change isn't in " + (isOne ? "it" : "them") + " any more" +
        (places.isEmpty() ? "." : "; " + places.join("; ")) + "\nBring what was changed into the files that " +
        (isOne ? "it's" : "they're") + " made from, and call revise_creation. Tell the user what you can't bring in.";
}

QString StageResults::whatWasNotTried(const Creation &creation, const Blueprint &blueprint)
{
    for (const Blueprint::Stage &stage : blueprint.stages)
        for (const StageCheck &check : stage.checks)
            if (check.kind == "serves" && creation.finished.contains(stage.name))
                if (const QStringList keys = ConnectorKit::missingKeys(check.paths.first(), creation.folder); !keys.isEmpty())
                    return "\n\nIts tools weren't tried: " + keys.join(", ") + (keys.size() == 1 ? " is missing." : " are missing.");
    return {};
}

QString StageResults::whereItRuns(const Creation &creation)
{
    for (const Service &service : Services::all())
        if (Files::isAtOrIn(service.folder, creation.folder))
            return "\n\nIt's running at " + service.address + ": give the user that address.";
    return {};
}
