/*
 * Checks the cast of a script and the file names its items give. Names are compared in small
 * letters throughout, and problems are collected as sentences, so one bad entry doesn't hide the
 * next.
 */
#include "Creations/Kinds/Shared/ScriptChecks.h"

#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Platform/Json.h"

using SharedChecks::text;

QStringList ScriptChecks::nameProblems(
    const Json &item, const char *key, const QStringList &endings, const QString &place, const QString &example)
{
    const std::optional<QString> needed = StageChecks::fileNameProblem(text(item, key), endings);
    return needed ? QStringList{place + " needs a “" + key + "”: " + *needed + ", such as " + example + '.'} : QStringList();
}

bool ScriptChecks::isRepeated(const QString &name, QSet<QString> &used)
{
    const QString known = name.toLower();
    const bool isRepeated = !name.isEmpty() && used.contains(known);
    // Entered even when empty, but an empty name never counts as repeated. "Ana.png" after
    // "ana.png" does.
    used.insert(known);
    return isRepeated;
}

ScriptChecks::Cast ScriptChecks::castOf(const Json &script, const QString &file, const QString &sheet)
{
    Cast cast;
    for (int number = 1; const Json &member : SharedChecks::items(script, "cast")) {
        // A member without a name is called by its position, counted from 1, so that its other
        // problems can still be placed.
        const QString name = text(member, "name"), place = name.isEmpty() ? QString("cast member %1").arg(number) : name;
        if (name.isEmpty())
            cast.problems.append(file + ": " + place + " needs a “name”.");
        else if (cast.voices.contains(name.toLower()))
            cast.problems.append(file + ": two cast members are called " + name + '.');
        // Of two members with the same name, the later one's voice stays.
        cast.voices[name.toLower()] = text(member, "voice");
        cast.problems += nameProblems(member, "sheet", pictures, file + ": " + place, sheet);
        if (text(member, "look").isEmpty())
            cast.problems.append(file + ": " + place + " needs a “look”: what they look like, in words a picture can be drawn from.");
        ++number;
    }
    return cast;
}
