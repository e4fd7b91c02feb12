#pragma once

#include "Platform/JsonName.h"

#include <QStringList>

// The arguments of a connector's call.
namespace ConnectorInput {

// A text that has to be there and say something. Given back as it stands.
QString needed(const Json &fields, const char *name);

// Whether a text that is searched for stands in one of them. Letter case doesn't count, in the user's own language or in others.
bool isIn(const QStringList &texts, const QString &wanted);

// A whole number within bounds; `otherwise` when there is none.
qint64 limit(const Json &fields, qint64 otherwise, qint64 most);

}
