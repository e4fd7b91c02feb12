#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Records/Agent.h"
#include "Records/Person.h"
#include "Records/Project.h"
#include "Records/Team.h"
#include "Records/Workspace.h"

#include <QtQml/qqmlregistration.h>

// Reads for a page what belongs to one agent, person, team or project. Views make it for their own:
//   ProfileSide { id: side; whose: page.agent; workspace: Surroundings.boundWorkspace; isSeen: page.visible }
// Going to another one empties it at once. It reads anew whenever the page is seen again.
class ProfileReader : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QVariant whose READ whose WRITE setWhose NOTIFY whoseChanged)
    Q_PROPERTY(QVariant workspace MEMBER workspace_ WRITE setWorkspace) // undefined: the one on screen
    Q_PROPERTY(bool isSeen MEMBER isSeen_ WRITE setIsSeen)
    OBSERVED(bool, isRead)

public:
    using Whose = std::variant<std::monostate, Agent, Person, Team, Project>;
    explicit ProfileReader(QObject *parent = nullptr);

    QVariant whose() const;
    void setWhose(const QVariant &whose);
    void setWorkspace(const QVariant &workspace);
    void setIsSeen(bool isSeen);
    Q_SIGNAL void whoseChanged();
    Q_INVOKABLE void refresh();

protected:
    // What is given runs in the workspace, away from the main thread, and gives what shows that it has read.
    using Show = std::function<void()>;
    virtual std::function<Show()> reading(const Whose &whose) = 0;
    virtual void clear() = 0;

private:
    Whose whose_;
    QVariant workspace_;
    bool isSeen_ = true;
    Errand reading_; // the latest; earlier ones are let go
};
