/*
 * Reads arguments out of a call's JSON: a missing or blank text throws, a number out of bounds is
 * pulled in.
 */
#include "Connectors/ConnectorInput.h"

#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

#include <QLocale>

QString ConnectorInput::needed(const Json &fields, const char *name)
{
    const QString text = JsonObject::text(fields, name).value_or("");
    if (Text::trimmedOfSpaces(text).isEmpty())
        throw Failure(name + QString(" is needed."));
    return text;
}

bool ConnectorInput::isIn(const QStringList &texts, const QString &wanted)
{
    const QLocale own; // in Turkish, "I" isn't the capital of "i"
    // A match in either form is enough. An empty `wanted` stands in every text.
    const QString small = own.toLower(wanted), folded = Text::folded(wanted);
    return std::ranges::any_of(
        texts, [&](const QString &text) { return own.toLower(text).contains(small) || Text::folded(text).contains(folded); });
}

qint64 ConnectorInput::limit(const Json &fields, qint64 otherwise, qint64 most)
{
    // With `most` 50, 0 gives 1 and 80 gives 50; `otherwise` is clamped too.
    return std::clamp<qint64>(JsonObject::integer(fields, "limit").value_or(otherwise), 1, most);
}
