#include "Markdown/DocumentFiles.h"

#include "Knowledge/KnowledgeDocument.h"

QString DocumentFiles::file(const QString &written) const
{
    return files.value(Knowledge::pathFrom(Knowledge::decoded(written), document).toLower());
}
