#pragma once

#include <QString>

// The tools whose calls leave files, by their labels, and what they leave.
namespace FileMakers {

bool makesMedia(const QString &tool); // pictures, films and sound
bool writes(const QString &tool); // files of any kind, whole or changed
bool isDocument(const QString &path);

}
