#pragma once

#include "Formats/Documents/Workbook.h"
#include "Records/Creation.h"
#include "Records/StageCheck.h"

// Data in a CSV file, and a JSON file that says what its columns are and what they come to.
namespace Table {

QStringList check(const StageCheck &check, const Creation &creation);

// What is wrong with the data, in sentences that begin with one of the files' names.
QStringList problems(const QList<QStringList> &rows, const Json &description, const QString &csv, const QString &json);

// As a description names them.
QList<Workbook::Column> columns(const Json &description);

}
