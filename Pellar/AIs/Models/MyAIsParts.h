#pragma once

#include <QSet>
#include <QString>

// The parts of the list of added models that the user has closed, in the text that keeps them: "image,video".
namespace MyAIsParts {

QSet<QString> shut(const QString &kept);
// The text after one part was closed or opened.
QString toggling(const QString &part, const QString &kept);

}
