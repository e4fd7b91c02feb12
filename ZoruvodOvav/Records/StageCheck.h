#pragma once

#include "Platform/Json.h"
#include "Platform/Names.h"

// What decides whether a stage of a creation is done, as one line of its blueprint says it: "words notes.md 300".
struct StageCheck {
    enum class Kind {
        Json, // the file is valid, and has the `names` as keys
        Links, // those of a folder of pages lead somewhere
        Checklist,
        Words, // at least `minimum` in the file, or in each file of the folder
        Sections, // the text has the `names` as headings
        Listed, // the script, the folder of the files that its `list` names in `field`
        Table, // the CSV file, what describes it
        Comic,
        Lettered, // the script, the folder of pages
        Film,
        Filmed, // the script, the folder of clips, and perhaps the film
        Planned, // the plan, the inventory
        Dived, // the plan, the sources, the inventory; the option is "review"
        Audio,
        Recorded, // the script, the folder of sound, and perhaps the mix
        App,
        Shown,
        Used,
        Slides,
        Deck, // the outline, the presentation's folder
        Connector,
        Serves,
        Package,
        Packaged,
        Research,
        Cited, // the report, its research
        Brand, // the brand's file, and perhaps its folder; the option is "page"
        Plays,
        Routes, // the program that `command` starts answers those in the file's `list`
        Filled,
        Skill,
        Blueprint,
        Run, // the `command` succeeds
    };

    Kind kind{};
    QStringList paths{}; // the files and folders that it is about, inside the creation's folder, in the order given above
    QStringList names{};
    qint64 minimum = 0;
    QString list{}; // keys, joined with dots
    QString field{};
    QString command{};
    QString option{}; // the word that asks for more, or empty
    bool operator==(const StageCheck &) const = default;
};
template <>
inline constexpr auto namesOf<StageCheck::Kind> = std::array{"json", "links", "checklist", "words", "sections", "listed", "table", "comic",
    "lettered", "film", "filmed", "planned", "dived", "audio", "recorded", "app", "shown", "used", "slides", "deck", "connector", "serves",
    "package", "packaged", "research", "cited", "brand", "plays", "routes", "filled", "skill", "blueprint", "run"};

namespace StageChecks {

// Fails with what is wrong with the line, without a full stop.
StageCheck parse(const QString &line);

// Whether a path can't lead out of the creation's folder. `inside` gives it back, or fails.
bool isInside(const QString &path);
QString inside(const QString &path);

// What follows is how all checks read a creation's files and speak of them. A file that isn't as it should be fails.
QByteArray bytes(const QString &name, const QString &folder);
Json object(const QString &name, const QString &folder);
QString text(const QString &name, const QString &folder);

// The file itself, or all texts in a folder and below it, by path.
QStringList textFiles(const QString &path);

// The path as a sentence names it: inside the folder.
QString name(const QString &path, const QString &folder);

// What is needed instead of this name, or nothing when it is that of a file with one of the endings (in small letters, without dot).
std::optional<QString> fileNameProblem(const QString &name, const QStringList &endings);

// At most 12, and how many more there are.
QStringList limited(const QStringList &problems);

}
