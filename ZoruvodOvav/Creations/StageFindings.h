#pragma once

#include "Records/StageCheck.h"

// What the checks of a stage say of a creation.
namespace StageChecks {

// What is wrong, a sentence each; none when the check passes. Fails with one when a file is missing that it has to read. It may run
// programs and wait for them.
QStringList found(const StageCheck &check, const QString &folder);

// Whether the program can do such a check; one that it can't never passes.
bool isKnown(StageCheck::Kind kind);

// The links of the pages in a folder that lead nowhere, each with the name of its page.
QList<std::pair<QString, QString>> brokenLinks(const QString &folder);

// The headings of a Markdown text, each with what stands under it up to the next one.
QList<std::pair<QString, QString>> sections(const QString &text);

// The objects of a list; none when it holds anything else.
QList<Json> items(const Json &object, const QString &list);
QString needsItems(const QString &file, const QString &list); // the sentence when there are none

}
