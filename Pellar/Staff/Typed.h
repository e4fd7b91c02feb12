#pragma once

#include <QStringList>
#include <optional>

// What people type into the forms of the staff.
namespace Typed {

// A one-line value: its lines are joined by single spaces, and none stand at its ends.
QString line(const QString &text);
// The same for a value that mustn't be empty. `needed` is the sentence with which it fails.
QString name(const QString &text, const char *needed);

// What a form shall write of a value that the record had before: nothing when it is the same.
inline std::optional<QString> changed(const QString &text, const QString &before)
{
    return text == before ? std::nullopt : std::optional(text);
}

// A handle while it is being typed.
QString handle(const QString &text);

// A handle for a name that isn't among the taken ones: "ann-lee", "ann-lee-2". `otherwise` is for a name without letters.
QString freeHandle(const QString &name, const QStringList &taken, const QString &otherwise);

// The handle for a new agent, person or team of the current workspace: the typed one, or one made from its name. Reads the disk.
QString handleFor(const QString &name, const QString &typed, const QString &otherwise);

}
