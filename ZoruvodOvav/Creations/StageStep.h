#pragma once

#include "Platform/Names.h"

#include <QStringList>

// One line of what a stage runs before its checks, or after them: "typeset DRAFT.md draft.pdf report".
struct StageStep {
    enum class Kind {
        Embed,
        Draw,
        Join,
        Inventory,
        Bibliography,
        Digest,
        Mix,
        Pdf,
        Tokens,
        Install,
        Cite,
        InstallSkill,
        InstallBlueprint,
        Typeset, // this and the next ones make a finished file, and see for themselves whether their words fit
        Docx,
        Bind,
        Xlsx,
        Icon,
        Record,
        Command, // anything else: the whole line is one
    };

    Kind kind = Kind::Command;
    QString line{};
    QStringList words{}; // behind the first; none of a command

    bool makesFile() const { return kind >= Kind::Typeset && kind < Kind::Command; }
    bool installs() const { return kind == Kind::InstallSkill || kind == Kind::InstallBlueprint; }
    bool operator==(const StageStep &) const = default;
};
template <>
inline constexpr auto namesOf<StageStep::Kind> = std::array{"embed", "draw", "join", "inventory", "bibliography", "digest", "mix", "pdf",
    "tokens", "install", "cite", "install-skill", "install-blueprint", "typeset", "docx", "bind", "xlsx", "icon", "record", ""};

namespace StageSteps {

// A line with another number of words, or with a path that leaves the creation's folder, is a command.
StageStep read(const QString &line);

// Whether the program can take such a step.
bool isKnown(StageStep::Kind kind);

}
