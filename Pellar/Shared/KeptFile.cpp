#include "Shared/KeptFile.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"

#include <QFileInfo>

std::shared_ptr<const Json> KeptFile::contents() const
{
    try {
        const std::optional<QByteArray> bytes = Files::read(path_);
        std::optional<Json> json = bytes ? JsonText::read(*bytes) : std::nullopt;
        return json ? std::make_shared<const Json>(std::move(*json)) : nullptr;
    } catch (const Failure &) {
        return {};
    }
}

bool KeptFile::isThere() const
{
    return QFileInfo::exists(path_);
}

bool KeptFile::write(const Json &value)
{
    return writeText(JsonText::pretty(value, JsonText::Slashes::Escaped));
}

bool KeptFile::writeText(const QByteArray &json)
{
    const QFileInfo file(path_);
    try {
        if (isUnreadable_ && isThere()) {
            const QString kept = Files::freeName(file.path(), file.fileName() + ".unreadable");
            if (!QFile::rename(path_, file.path() + '/' + kept))
                return false;
        }
        isUnreadable_ = false;
        Files::makeFolder(file.path());
        Files::write(path_, json);
        return true;
    } catch (const Failure &) {
        return false;
    }
}
