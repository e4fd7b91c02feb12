#include "SourcePath.h"

QString sourcePath(const QString &relative)
{
    return SOURCE_FOLDER "/" + relative;
}
