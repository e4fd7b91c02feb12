#pragma once

#include "Platform/FoldedText.h"
#include "Platform/Text.h"

#include <QtQml/qqmlregistration.h>
#include <algorithm>

// How the lists at a window's side are sorted and searched.
namespace ListOrder {
Q_NAMESPACE
QML_ELEMENT

enum Value { Ascending, Descending };
Q_ENUM_NS(Value)

// The records in one of whose texts the wanted words stand, by name. Those with the same name stay in their order.
// `name` gives a record's name, `texts` all that is searched.
template <class Record, class Name, class Texts>
QList<Record> listed(const QList<Record> &records, Value order, const QString &wanted, Name name, Texts texts)
{
    const FoldedText words(wanted.trimmed());
    const auto holds = [&](const QString &text) { return !FoldedText(text).all(words).isEmpty(); };
    QList<Record> found;
    for (const Record &record : records)
        if (wanted.trimmed().isEmpty() || std::ranges::any_of(texts(record), holds))
            found.append(record);
    std::ranges::stable_sort(found, [&](const Record &left, const Record &right) {
        const QString &one = std::invoke(name, left), &other = std::invoke(name, right);
        return order == Ascending ? Text::isBefore(one, other) : Text::isBefore(other, one);
    });
    return found;
}

}
