#pragma once

#include "Projects/ProjectRoster.h"
#include "Shared/Lists/RosterList.h"

class ProjectList
    : public RosterList<ProjectRoster, Project, &ProjectRoster::projects, &ProjectRoster::projectsChanged, &Project::description> {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ProjectRoster *roster READ roster WRITE setRoster REQUIRED)

public:
    explicit ProjectList(QObject *parent = nullptr) : RosterList(parent) { }
};
