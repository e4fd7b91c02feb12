#pragma once

#include <QStringList>

namespace CSV {

// Every row of a comma-separated text, each as long as it is written. Blank lines are no rows.
QList<QStringList> rows(QString text);

}
