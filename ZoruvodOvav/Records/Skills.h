#pragma once

#include "Formats/Frontmatter.h"
#include "Records/Skill.h"

struct SkillCatalog {
    QList<Skill> skills;
    QStringList problems; // one sentence for each folder that couldn't be read, or is hidden by another
};

namespace Skills {

using Folders = QList<std::pair<Skill::Source, QString>>;
Folders folders(); // the user's own, then those that come with the program
SkillCatalog discover(const Folders &folders = Skills::folders());

// One skill's folder. Fails with the sentence that `problems` would have.
Skill read(const QString &folder, Skill::Source source);

// The entries of a setting, cut at spaces and commas outside of brackets.
QStringList entries(const Frontmatter::Value &value);

struct AllowedTools {
    QStringList rules;
    QStringList unsupported;
};
AllowedTools allowRules(const Frontmatter::Value &value);

// The skill's other files, at most 50.
QStringList resources(const Skill &skill);

// What a session is given when it loads the skill. Fails when its file can't be read any more.
QString content(const Skill &skill);
QString whereabouts(const Skill &skill); // the part of it that stays, whatever the file says
}
