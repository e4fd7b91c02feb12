#pragma once

#include "Platform/Wait.h"

#include <QMap>
#include <QString>
#include <functional>

// What the kernel keeps from a program and from all that it starts, whatever they are told to do. What lies there can't be read or changed,
// though the names of files can be listed. Nothing is made, moved or deleted in the folders around such a place, which could be put in its
// stead; all else is open. All paths are absolute, with every link in them followed.
struct Wall {
    enum class Access { None, Reading, Writing };
    QMap<QString, Access> places{}; // with all below them, unless that is named itself; they needn't be there yet

    static bool canStand(); // whether this kernel holds walls

    // Bound around work whose child programs run behind it. One without places is none.
    static const Bound<Wall> around;

    // Does the work itself behind the wall, on a thread of its own, and gives what it throws. Programs that it starts never get out. Where
    // no wall can stand, it does the work all the same.
    void behind(const std::function<void()> &work) const;

    Access accessTo(const QString &path) const;
    // Whether it is the wall that keeps this user's programs from reading or changing a file, or from making, moving and deleting right in
    // a folder.
    bool keeps(const QString &path) const;
    bool fixes(const QString &folder) const;

    bool operator==(const Wall &) const = default;

private:
    bool isAround(const QString &folder) const;
};
