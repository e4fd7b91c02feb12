#pragma once

#include <QString>

// Letters, tables and slides of office programs, as PDF. That takes such a program: where there is none, they can't be looked at.
namespace OfficePaper {

bool isPossible();

// The PDF file of a document; empty when it can't be made. It is kept until the document changes. Takes its time, and ends with
// `Cancelled` when the work is stopped.
QString of(const QString &document);

}
