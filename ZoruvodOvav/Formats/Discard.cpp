#include "Formats/Discard.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QFile>
#include <QFileInfo>
#include <filesystem>

void Discard::item(const QString &path, bool trashes)
{
    if (trashes)
        return Files::trash(path);
    std::error_code error;
    if (std::filesystem::remove_all(QFile::encodeName(path).toStdString(), error) == 0 && !error)
        error = std::make_error_code(std::errc::no_such_file_or_directory);
    if (error)
        throw Failure(QString("“%1” couldn't be deleted: %2.").arg(QFileInfo(path).fileName(), QString::fromStdString(error.message())));
}
