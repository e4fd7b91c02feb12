#pragma once

#include "Markdown/StyledText.h"

#include <QtQml/qqmlregistration.h>

// The few marks of Markdown that a person's own messages are written with.
namespace RichDraft {
Q_NAMESPACE
QML_ELEMENT

enum List { NoList, Bullets, Numbers };
Q_ENUM_NS(List)

// What the item of a list begins with, "• " or "12. ".
struct Prefix {
    qsizetype length = 0;
    List list = NoList;
};
Prefix prefix(const QString &line);

StyledText rich(const QString &markdown);
QString markdown(const StyledText &text);

}
