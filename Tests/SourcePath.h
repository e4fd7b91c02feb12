#pragma once

#include <QString>

// Of a file or folder in this checkout. As a macro, it would have every checkout compile all tests anew.
QString sourcePath(const QString &relative);
