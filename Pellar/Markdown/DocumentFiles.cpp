#include "Markdown/DocumentFiles.h"

#include "Knowledge/KnowledgeDocument.h"

QUrl DocumentFiles::file(const QString &written) const
{
    const QString found = files.value(Knowledge::pathFrom(Knowledge::decoded(written), document).toLower());
    return found.isEmpty() ? QUrl() : QUrl::fromLocalFile(found);
}
