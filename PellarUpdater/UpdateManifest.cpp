#include "PellarUpdater/UpdateManifest.h"

#include "PellarUpdater/WholeNumber.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"

#include <QUrl>

UpdateManifest UpdateManifest::decode(const QByteArray &json)
{
    const Json read = JsonText::read(json).value_or(Json());
    const auto version = JsonObject::text(read, "version"), minimumOS = JsonObject::text(read, "minimumOS"),
               url = JsonObject::text(read, "url"), sha256 = JsonObject::text(read, "sha256"),
               notes = JsonObject::text(read, "releaseNotes");
    const std::optional<qint64> build = JsonObject::integer(read, "build");
    const Json *signature = JsonObject::member(read, "signature");
    const bool isSignatureGood = !signature || signature->is_null() || signature->is_string();
    if (!version || !build || !minimumOS || !url || !QUrl(*url, QUrl::StrictMode).isValid() || !sha256 || !notes || !isSignatureGood)
        throw Failure("What is said of the newest version can't be read.");
    return {*version, *build, *minimumOS, *url, *sha256, *notes, JsonObject::text(read, "signature")};
}

UpdateManifest UpdateManifest::load(const QString &file)
{
    return decode(Files::existing(file));
}

void UpdateManifest::write(const QString &file) const
{
    Json json{
        {"version", version}, {"build", build}, {"minimumOS", minimumOS}, {"url", url}, {"sha256", sha256}, {"releaseNotes", releaseNotes}};
    if (signature)
        json["signature"] = *signature;
    Files::write(file, JsonText::ordered(json));
}

std::optional<QVersionNumber> UpdateManifest::minimumOSVersion() const
{
    QList<int> numbers;
    for (const QString &part : minimumOS.split('.', Qt::SkipEmptyParts)) {
        const std::optional<qint64> number = wholeNumber(part);
        if (!number)
            return {};
        numbers.append(int(*number));
    }
    return numbers.isEmpty() || numbers.size() > 3 ? std::nullopt : std::optional(QVersionNumber(numbers).normalized());
}
