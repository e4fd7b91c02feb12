#include "Connectors/Desktop/FileIndex.h"

#include "Connectors/Desktop/DesktopPart.h"
#include "Platform/Wait.h"

std::optional<QList<FileIndex::Paths>> FileIndex::holding(const QStringList &words)
{
    QList<Paths> found;
    try {
        partOfDesktop<AskFileIndex>("TrackerIndex", "askFileIndex", "")(words, found, WorkContext::current().stop);
    } catch (const Failure &) {
        return {};
    }
    return found;
}
