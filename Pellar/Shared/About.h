#pragma once

#include <QDateTime>
#include <QString>
#include <optional>

// What the program can say of itself and of this computer. Each value is found once.
namespace About {

const QString &versionAndBuild(); // "2.3, build 417"
const std::optional<QDateTime> &built();
const QString &place(); // the folder that it runs from, "~/Applications"
const QString &machine(); // the processor's name and the memory; only the memory when the processor has no name

// A path as people read it, with "~" for their home.
QString shortened(const QString &path, const QString &home);
QString memory(quint64 bytes); // "16 GB"

}
