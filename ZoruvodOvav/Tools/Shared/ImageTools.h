#pragma once

#include "Platform/JsonName.h"
#include "Tools/ToolContext.h"

#include <QRectF>

// What tools share that make and keep pictures, sound and films.
namespace ImageTools {

// Where they may be read and kept: the session's folder and that of its creations.
QStringList folders(const ToolContext &context);
bool isInFolders(const QString &path, const ToolContext &context);

// Whether a file may be handed on to where the rules don't reach: to a vendor, into a picture, to the readers of a bundle. That is only
// what the session may read unasked.
std::function<bool(const QString &file)> mayRead(const ToolContext &context);

// A part of a picture that a call names, in fractions. Nothing when a number is missing or it leaves the picture.
std::optional<QRectF> region(const Json &asked);

}
