#pragma once

#include <QList>
#include <QString>
#include <array>
#include <optional>

// Enumerations whose values have a fixed text, in files or for models:
//   enum class Mood { Glad, Sad };
//   template <> inline constexpr auto namesOf<Mood> = std::array{"glad", "sad"};
template <class Enum>
inline constexpr auto namesOf = nullptr;

template <class Enum>
QString nameOf(Enum value)
{
    return QString::fromUtf8(namesOf<Enum>[size_t(value)]);
}

// Nothing for a text that no value has; letter case counts.
template <class Enum>
std::optional<Enum> valueNamed(const QString &name)
{
    for (size_t at = 0; at < namesOf<Enum>.size(); ++at)
        if (name == QString::fromUtf8(namesOf<Enum>[at]))
            return Enum(at);
    return {};
}

template <class Enum>
QList<Enum> allValues()
{
    QList<Enum> values;
    for (size_t at = 0; at < namesOf<Enum>.size(); ++at)
        values.append(Enum(at));
    return values;
}
