#pragma once

#include <QString>
#include <exception>

// Does the work, and says in a sentence what went wrong with it, whatever was thrown. An empty text when it went well.
template <class Work>
QString troubleWith(Work &&work)
{
    try {
        work();
        return {};
    } catch (const std::exception &error) {
        return QString::fromUtf8(error.what());
    }
}
