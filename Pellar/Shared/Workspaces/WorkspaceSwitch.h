#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Platform/Rows.h"
#include "Records/Workspace.h"
#include "Shared/Outcome.h"

#include <QtQml/qqmlregistration.h>

// The workspaces of a data folder, and the one on screen.
class WorkspaceSwitch : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a data folder")
    Q_PROPERTY(QAbstractItemModel *all READ all CONSTANT) // the default one first
    Q_PROPERTY(QStringList symbols READ symbols CONSTANT)
    OBSERVED(Workspace, current)
    OBSERVED(QStringList, leaving) // the handles of those that are being deleted
    OBSERVED(QString, trouble) // why the last one couldn't be deleted, until `forgetTrouble`

public:
    explicit WorkspaceSwitch(const QString &data);

    // Those that a workspace may have as its picture.
    static const QStringList &symbols();

    Rows<Workspace, &Workspace::handle> *all() { return &all_; }
    // Reads them anew.
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void makeCurrent(const Workspace &workspace);

    // The handle that a new workspace of this name gets; empty for a name without letters or numbers.
    Q_INVOKABLE QString handle(const QString &name) const;

    // Makes a workspace and enters it.
    Q_INVOKABLE void create(const QString &name, const QString &symbol, Outcome *outcome = nullptr);
    Q_INVOKABLE void change(const Workspace &workspace, const QString &name, const QString &symbol, Outcome *outcome = nullptr);

    // Ends all work in the workspace, and then moves its folder to the Trash.
    Q_INVOKABLE void remove(const Workspace &workspace);
    Q_INVOKABLE void forgetTrouble() { set_trouble({}); }

private:
    bool isOfThisProgram() const;
    void forget(const Workspace &workspace);

    const QString data_;
    Rows<Workspace, &Workspace::handle> all_;
    Errands errands_;
};
