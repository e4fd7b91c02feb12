#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Platform/Rows.h"
#include "Records/Workspace.h"

#include <QtQml/qqmlregistration.h>

// The workspaces of a data folder, and the one on screen.
class WorkspaceSwitch : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a data folder")
    Q_PROPERTY(QAbstractItemModel *all READ all CONSTANT) // the default one first
    Q_PROPERTY(QStringList symbols READ symbols CONSTANT)
    OBSERVED(Workspace, current)

public:
    explicit WorkspaceSwitch(const QString &data);

    // Those that a workspace may have as its picture.
    static const QStringList &symbols();

    Rows<Workspace, &Workspace::handle> *all() { return &all_; }
    // Reads them anew.
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void makeCurrent(const Workspace &workspace);

    // Ends all work in the workspace, and then moves its folder to the Trash. `done` is told why it failed; an empty text when it
    // went well.
    void remove(const Workspace &workspace, const std::function<void(const QString &trouble)> &done);

private:
    bool isOfThisProgram() const;
    void forget(const Workspace &workspace);

    const QString data_;
    Rows<Workspace, &Workspace::handle> all_;
    Errands errands_;
};
