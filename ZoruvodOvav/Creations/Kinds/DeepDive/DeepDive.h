#pragma once

#include "Creations/StageStep.h"
#include "Knowledge/KnowledgeBundle.h"
#include "Platform/JsonName.h"

// Research whose results are the documents of a knowledge bundle: first a plan, then the documents with their sources, then the way in
// for readers.
namespace DeepDive {

// Checks of stages.
QStringList checkPlan(const StageCheck &check, const Creation &creation);
QStringList checkBundle(const StageCheck &check, const Creation &creation); // what it holds now, against the plan and its sources

// Steps of stages. They do nothing without a plan that names a bundle.
void takeInventory(const StageStep &step, const Creation &creation); // what the bundle holds before the dive, once
void renewInventory(const StageStep &step, const Creation &creation); // what others have done since the dive was finished isn't its fault
void listSources(const StageStep &step, const Creation &creation); // as a document of the bundle
void digest(const StageStep &step, const Creation &creation); // the dive's documents in one text

// The bundle that a plan names, "notes" or "site/notes", in letters of any case.
std::optional<KnowledgeBundle> bundle(const QString &name);
std::optional<KnowledgeBundle> bundleOf(const Json &plan);

struct Planned {
    QString name;
    bool revises = false; // the bundle had it before
    QString title{}; // or its name again
    bool operator==(const Planned &) const = default;
};
// The documents of a plan that have a name.
QList<Planned> planned(const Json &plan);

// One form for all ways to write a web address; nothing for what is none.
std::optional<QString> address(const QString &text);

// What tells whether a document has changed; empty when it can't be read.
QString fingerprint(const QString &file);

// What the bundle held when the dive began.
struct Inventory {
    QMap<QString, QString> documents; // their fingerprints, by id
    QStringList assets;
    QString snapshot{}; // the last one in the bundle's history; older inventories have none
};
// Nothing when there is none that can be read.
std::optional<Inventory> inventory(const QString &name, const QString &folder);

// Others go on writing in the bundle of a finished dive.
bool isFinished(const Creation &creation);

// The documents that end every dive and stand in no plan.
inline const QStringList reviewDocuments{"overview", "open-questions", "sources"};

}
