#pragma once

#include "Creations/Kinds/Extensions/ExtensionKit.h"

// Connectors that agents make for services that have none: a design, and a server in Python that offers its tools to all agents.
namespace ConnectorKit {

// The checks of stages: each problem is a sentence.
QStringList connector(const StageCheck &check, const Creation &creation);
QStringList serves(const StageCheck &check, const Creation &creation);

QStringList designProblems(const Json &design, const QString &file);
// Builds the server, starts it, and tries the tools that only read, unless keys are missing that it needs.
QStringList servedProblems(const Json &design, const QString &file, const QString &folder);
// Which are missing when there are such tools. `folder` is the creation's.
QStringList missingKeys(const QString &file, const QString &folder);

// What the design of a creation says of each secret: what it is, and where the user gets it.
QMap<QString, QString> aboutSecrets(const QString &creation);

// One that was built, ready to be installed as the user has seen it. Fails with what is wrong.
ExtensionKit::Extension read(const QString &file, const QString &folder);
void install(const ExtensionKit::Extension &extension);

}
