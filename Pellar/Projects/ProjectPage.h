#pragma once

#include "Records/Project.h"

#include <QQmlEngine>

// The pages of a project's profile.
class ProjectPage : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    enum Value { Threads, Files, Plan, Knowledge, Members, Routines };
    Q_ENUM(Value)

    // What a page says while there is nothing on it.
    Q_INVOKABLE static QString nothing(ProjectPage::Value page, const Project &project);
};
