#pragma once

#include "Records/Creation.h"

// Checks that any kind of creation may have, and what those of the kinds share.
namespace SharedChecks {

QStringList json(const StageCheck &check, const Creation &creation);
QStringList links(const StageCheck &check, const Creation &creation);
QStringList checklist(const StageCheck &check, const Creation &creation);
QStringList words(const StageCheck &check, const Creation &creation);
QStringList sections(const StageCheck &check, const Creation &creation);
QStringList listed(const StageCheck &check, const Creation &creation);
// Starts the program that was made and asks it for each page that a file lists. It runs on, unless it doesn't start: that fails.
QStringList routes(const StageCheck &check, const Creation &creation);
QStringList filled(const StageCheck &check, const Creation &creation);
QStringList run(const StageCheck &check, const Creation &creation);

// The links of the pages in a folder that lead nowhere, each with the name of its page.
QList<std::pair<QString, QString>> brokenLinks(const QString &folder);

// The headings of a Markdown text, each with what stands under it up to the next one.
QList<std::pair<QString, QString>> sectionsOf(const QString &text);

// A key's text without white space around it; empty when there is none. For a list of texts and a whole number see JsonObject.
QString text(const Json &object, const char *name);
// The whole numbers of a list; none when it holds anything else.
QList<qint64> numbers(const Json &object, const char *list);
// The objects of a list; none when it holds anything else.
QList<Json> items(const Json &object, const QString &list);
QString needsItems(const QString &file, const QString &list); // the sentence when there are none

}
