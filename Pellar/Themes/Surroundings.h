#pragma once

#include "Platform/Observed.h"
#include "Records/Workspace.h"
#include "Themes/Backdrop.h"

#include <QQmlEngine>

// Views are made by an engine, and all views of one engine look alike. Windows that belong to one workspace have an engine for
// that workspace; all others share one, which follows the workspace on screen.
class ViewEngine : public QQmlEngine {
    Q_OBJECT

public:
    explicit ViewEngine(std::optional<Workspace> workspace = {}, QObject *parent = nullptr);

    const std::optional<Workspace> workspace;
};

// What the views of one engine draw with. Views read it through `Theme`.
class Surroundings : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    OBSERVED(Theme, theme)
    OBSERVED(Backdrop, backdrop)
    Q_PROPERTY(QVariant boundWorkspace READ boundWorkspace CONSTANT)

public:
    static Surroundings *create(QQmlEngine *engine, QJSEngine *);
    explicit Surroundings(const std::optional<Workspace> &workspace);

    // The workspace that the window belongs to; undefined in all windows that follow the workspace on screen.
    QVariant boundWorkspace() const { return workspace_ ? QVariant::fromValue(*workspace_) : QVariant(); }

    Q_INVOKABLE Ramp ramp(const QColor &top, const QColor &bottom) const { return {top, bottom}; }

private:
    void follow();

    std::optional<Workspace> workspace_;
};
