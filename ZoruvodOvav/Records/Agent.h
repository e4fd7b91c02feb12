#pragma once

#include "Platform/Names.h"
#include "Providers/Model.h"

#include <QMap>

// A member of the user's staff: one folder with its AGENT.md.
struct Agent {
    Q_GADGET
public:
    enum class Purpose { Brain, Drone, Image, Sketch, Video, Speech };
    using Models = QMap<Purpose, QString>;

    FIELD(QString, handle) // the folder's name; empty only for the default agent
    FIELD(QString, name)
    FIELD(QString, role)
    FIELD(QString, description)
    Models models; // the model's reference for each purpose, as the file has it
    FIELD(QString, instructions)
    OPTIONAL_FIELD(QString, folder) // a work folder of its own
    OPTIONAL_FIELD(QString, file) // its AGENT.md
    OPTIONAL_FIELD(QStringList, connectors)
    FIELD(QStringList, projects) // the handles of those it belongs to
    FIELD(bool, isChiefOfStaff)
    FIELD(bool, isRemote)
    Q_PROPERTY(QString label READ label)
    Q_PROPERTY(QString labelWithRole READ labelWithRole)
public:
    // Used where a chat has no agent.
    static Agent plain();

    bool isDefault() const { return handle.isEmpty(); }
    bool isIndependent() const { return projects.isEmpty(); }
    bool isAvailable(const QString &project) const { return projects.isEmpty() || projects.contains(project); }
    QString label() const; // "Ada (@ada)"
    QString labelWithRole() const; // "Ada (@ada) · Writer"

    // The model it converses and reasons with, worked out anew each time.
    std::optional<Model> brain() const;
    QString memoryFolder() const;
    bool operator==(const Agent &) const = default;
};
template <>
inline constexpr auto namesOf<Agent::Purpose> = std::array{"brain", "drone", "image", "sketch", "video", "speech"};

namespace Agents {

// The one form of all handles, those of people, teams, projects, workspaces and routines too: at most 32 lowercase letters,
// numbers and single hyphens, beginning with a letter.
bool isValid(const QString &handle);

// A handle made from a name: "Zoë's 2nd Agent!" gives "zoe-s-2nd-agent". Not always a valid one; empty for a name without letters.
QString handle(const QString &name);

}
