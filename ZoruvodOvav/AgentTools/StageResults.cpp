#include "AgentTools/StageResults.h"

#include "Creations/Services.h"
#include "Formats/PathPattern.h"
#include "Platform/Files.h"

QString StageResults::aboutReplaced(const ReplacedFiles &replaced, const Creation &creation)
{
    if (replaced.names.isEmpty())
        return {};
    const QString names = replaced.names.join(", ");
    const bool isOne = replaced.names.size() == 1;
    return "\n\nThe user (or another program) had changed " + names + " by hand. " + (isOne ? "It was" : "They were") +
        " put together again from the creation's own files, so that change isn't in " + (isOne ? "it" : "them") + " any more" +
        (replaced.savePoint.isEmpty() ? "."
                                      : "; it's kept in the history: git -C " + PathPattern::abbreviated(creation.folder) + " show " +
                    replaced.savePoint + ':' + replaced.names.first()) +
        "\nBring what was changed into the files that " + (isOne ? "it's" : "they're") +
        " made from, and call revise_creation. Tell the user what you can't bring in.";
}

QString StageResults::whereItRuns(const Creation &creation)
{
    for (const Service &service : Services::all())
        if (Files::isAtOrIn(service.folder, creation.folder))
            return "\n\nIt's running at " + service.address + ": give the user that address.";
    return {};
}
