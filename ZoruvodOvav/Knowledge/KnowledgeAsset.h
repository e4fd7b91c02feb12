#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// Files that bundles keep beside their documents.
namespace Knowledge {

// What is wrong with a drawing that came from outside; nothing when it holds shapes, pictures and text only.
std::optional<QString> problemWithSVG(const QByteArray &drawing);

}
