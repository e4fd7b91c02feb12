#pragma once

#include "Activity/RoutineRoster.h"

// Follows the routines of the workspace that a view belongs to. Views make it for their own:
//   RoutineDesk { workspace: Surroundings.boundWorkspace }
class RoutineFollower : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QVariant workspace MEMBER bound_ WRITE setWorkspace) // undefined: the one on screen, whichever that is

public:
    explicit RoutineFollower(QObject *parent = nullptr);
    RoutineFollower(const std::shared_ptr<RoutineRoster> &roster, QObject *parent); // no others than these

    void setWorkspace(const QVariant &workspace);
    RoutineRoster &roster() const { return *roster_; }

    // It follows the routines of another workspace now.
    Q_SIGNAL void entered();
    // The routines are different, or how they stand. Also told with `entered`.
    Q_SIGNAL void changed();

private:
    void follow(const std::shared_ptr<RoutineRoster> &roster);

    QVariant bound_;
    std::shared_ptr<RoutineRoster> roster_;
};
