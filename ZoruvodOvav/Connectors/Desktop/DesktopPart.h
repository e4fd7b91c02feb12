#pragma once

#include "Platform/Failure.h"

#include <QCoreApplication>
#include <QLibrary>

// A library beside the program that knows one of the desktop's services. It is loaded when an agent first needs it.
template <class Function>
Function *partOfDesktop(const char *name, const char *function, const QString &missing)
{
    QLibrary library(QCoreApplication::applicationDirPath() + '/' + name + ".so");
    auto *found = reinterpret_cast<Function *>(library.resolve(function));
    if (!found)
        throw Failure(missing);
    return found;
}
