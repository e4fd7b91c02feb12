/*
 * Prepares an engine for views and keeps the theme and backdrop of its views current. Making an
 * engine installs the accessible factories; create() later takes over that engine's workspace, and
 * follow() looks up both values at the start and after each change of the theme choice.
 */
#include "Themes/Surroundings.h"

#include "Themes/SpokenButton.h"
#include "Themes/SpokenField.h"
#include "Themes/SpokenWords.h"
#include "Themes/ThemeChoice.h"

ViewEngine::ViewEngine(std::optional<Workspace> workspace, QObject *parent) : QQmlEngine(parent), workspace(std::move(workspace))
{
    addImportPath("qrc:/");
    QAccessible::installFactory(SpokenButton::make);
    QAccessible::installFactory(SpokenField::make);
    SpokenWords::install();
}

Surroundings *Surroundings::create(QQmlEngine *engine, QJSEngine *)
{
    const auto *views = qobject_cast<ViewEngine *>(engine);
    // An engine of another class has no workspace, so its views follow the one on screen.
    return new Surroundings(views ? views->workspace : std::nullopt);
}

Surroundings::Surroundings(const std::optional<Workspace> &workspace) : workspace_(workspace)
{
    const ThemeChoice *choice = &ThemeChoice::shared();
    connect(choice, &ThemeChoice::workspaceChanged, this, &Surroundings::follow);
    connect(choice, &ThemeChoice::nameChanged, this, &Surroundings::follow);
    connect(choice, &ThemeChoice::backdropChanged, this, &Surroundings::follow);
    follow();
}

void Surroundings::follow()
{
    const ThemeChoice &choice = ThemeChoice::shared();
    // A bound workspace wins, so a change of the workspace on screen leads such views to the same
    // values again.
    const QString handle = workspace_ ? workspace_->handle : choice.workspace();
    set_theme(Theme::named(choice.name(handle)));
    set_backdrop(choice.backdrop(handle));
}
