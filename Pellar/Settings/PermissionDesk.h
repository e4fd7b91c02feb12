#pragma once

#include "Permissions/Permissions.h"
#include "Platform/Errands.h"
#include "Shared/Outcome.h"

#include <QPointer>
#include <QQuickItem>

// The permission settings of one workspace, for the page on which the user changes them:
//   PermissionDesk { workspace: state.workspaces.current }
// A change holds for the chats that begin afterwards. Modes and lists go by their names in the file: "ask", "dontAsk" and "bypass";
// "allow", "ask" and "deny".
class PermissionDesk : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Workspace workspace READ workspace WRITE setWorkspace REQUIRED)
    OBSERVED(bool, isRead) // the settings stand here; they stay when they can't be read again
    OBSERVED(QString, trouble) // why they couldn't be read the last time
    OBSERVED(bool, lacksSandbox) // none can be made here for the commands that run unasked
    Q_PROPERTY(QString mode READ mode NOTIFY settingsChanged)
    Q_PROPERTY(QVariantMap rules READ rules NOTIFY settingsChanged) // the user's own, by list
    Q_PROPERTY(QVariantMap builtIn READ builtIn NOTIFY settingsChanged) // the rules that come with the program, by list
    Q_PROPERTY(QStringList folders READ folders NOTIFY settingsChanged) // further work folders
    Q_PROPERTY(QString ownFolder READ ownFolder NOTIFY settingsChanged)

public:
    explicit PermissionDesk(QObject *parent = nullptr);

    const Workspace &workspace() const { return workspace_; }
    void setWorkspace(const Workspace &workspace);

    QString mode() const { return nameOf(settings_.mode); }
    QVariantMap rules() const;
    QVariantMap builtIn() const;
    const QStringList &folders() const { return settings_.folders; }
    QString ownFolder() const;

    Q_INVOKABLE void refresh();
    // Whether the user must confirm a mode before it is set.
    Q_INVOKABLE bool needsConfirming(const QString &mode) const;

    Q_INVOKABLE void setMode(const QString &mode, Outcome *outcome);
    Q_INVOKABLE void addRule(const QString &rule, const QString &list, Outcome *outcome);
    Q_INVOKABLE void removeRule(const QString &rule, const QString &list, Outcome *outcome);
    Q_INVOKABLE void addFolder(const QString &folder, Outcome *outcome);
    // Lets the user choose the folder, in front of the view's window.
    Q_INVOKABLE void chooseFolder(QQuickItem *view, Outcome *outcome);
    Q_INVOKABLE void removeFolder(const QString &folder, Outcome *outcome);

    Q_SIGNAL void settingsChanged();

private:
    void change(const std::function<void()> &work, Outcome *outcome);

    Workspace workspace_;
    PermissionSettings settings_;
    Errand trying_; // whether a sandbox can be made
    Errand reading_; // the latest; earlier ones are let go
    Errands errands_;
};
