#pragma once

#include "Themes/Backdrop.h"

#include <QQmlEngine>

class Preferences;

// The theme and the backdrop of every workspace, kept in the preferences. It holds those of the workspace on screen, which
// views may set, also one field of the backdrop: ThemeChoice.backdrop.strength = 0.5
class ThemeChoice : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(QString workspace READ workspace NOTIFY workspaceChanged)
    Q_PROPERTY(QString name READ name WRITE setName NOTIFY nameChanged)
    Q_PROPERTY(Backdrop backdrop READ backdrop WRITE setBackdrop NOTIFY backdropChanged)

public:
    static ThemeChoice &shared();
    static ThemeChoice *create(QQmlEngine *, QJSEngine *);
    ThemeChoice(Preferences &preferences, const QString &workspace);

    const QString &workspace() const { return workspace_; }
    // Empty when none was chosen.
    const QString &name() const { return name_; }
    const Backdrop &backdrop() const { return backdrop_; }
    void setName(const QString &name);
    void setBackdrop(const Backdrop &backdrop);

    // The same for any workspace, given by its handle.
    QString name(const QString &workspace) const;
    Backdrop backdrop(const QString &workspace) const;

    // Holds the choice of another workspace from now on.
    void enter(const QString &workspace);
    // Removes what is kept for a workspace that is gone.
    void forget(const QString &workspace);

    Q_SIGNAL void workspaceChanged();
    Q_SIGNAL void nameChanged();
    Q_SIGNAL void backdropChanged();

private:
    Preferences &preferences_;
    QString workspace_;
    QString name_;
    Backdrop backdrop_;
};
