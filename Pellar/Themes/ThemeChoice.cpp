#include "Themes/ThemeChoice.h"

#include "Platform/Preferences.h"
#include "Records/Workspace.h"

static QString key(const QString &what, const QString &workspace)
{
    return workspace == Workspaces::defaultHandle ? what : what + '.' + workspace;
}

static Backdrop kept(const Preferences &preferences, const QString &workspace)
{
    return Backdrop::read(preferences.value(key("backdrop", workspace)).toByteArray());
}

ThemeChoice &ThemeChoice::shared()
{
    static ThemeChoice choice(Preferences::shared(), Workspaces::current().handle);
    return choice;
}

ThemeChoice *ThemeChoice::create(QQmlEngine *, QJSEngine *)
{
    QJSEngine::setObjectOwnership(&shared(), QJSEngine::CppOwnership);
    return &shared();
}

ThemeChoice::ThemeChoice(Preferences &preferences, const QString &workspace) :
    preferences_(preferences), workspace_(workspace), name_(preferences.text(key("theme", workspace))),
    backdrop_(kept(preferences, workspace))
{
}

void ThemeChoice::setName(const QString &name)
{
    preferences_.set(key("theme", workspace_), name.isEmpty() ? QVariant() : name);
    if (name_ == name)
        return;
    name_ = name;
    emit nameChanged();
}

void ThemeChoice::setBackdrop(const Backdrop &backdrop)
{
    if (backdrop_ == backdrop)
        return;
    preferences_.set(key("backdrop", workspace_), backdrop == Backdrop() ? QVariant() : backdrop.json());
    backdrop_ = backdrop;
    emit backdropChanged();
}

QString ThemeChoice::name(const QString &workspace) const
{
    return workspace == workspace_ ? name_ : preferences_.text(key("theme", workspace));
}

Backdrop ThemeChoice::backdrop(const QString &workspace) const
{
    return workspace == workspace_ ? backdrop_ : kept(preferences_, workspace);
}

void ThemeChoice::enter(const QString &workspace)
{
    if (workspace == workspace_)
        return;
    workspace_ = workspace;
    setName(preferences_.text(key("theme", workspace)));
    setBackdrop(kept(preferences_, workspace));
    emit workspaceChanged();
}

void ThemeChoice::forget(const QString &workspace)
{
    preferences_.remove(key("theme", workspace));
    preferences_.remove(key("backdrop", workspace));
}
