#pragma once

#include "Records/Workspace.h"
#include "Shared/KeptFile.h"

#include <QPointer>
#include <QQuickItem>
#include <QTimer>

// What was typed into forms and isn't saved yet. It is still there when the program ends before that.
class FormTexts : public QObject {
    Q_OBJECT

public:
    using Texts = QMap<QString, QString>; // by the names of the fields
    static FormTexts &shared();

    Texts of(const QString &form, const Workspace &workspace);
    void keep(const QString &form, const Texts &texts, const Workspace &workspace);
    void forget(const QString &form, const Workspace &workspace) { keep(form, {}, workspace); }

    // Fills in the fields of a new form view, and keeps what is typed there from then on.
    void follow(QQuickItem *view, const QString &form, const Workspace &workspace);

private:
    struct Desk {
        QString folder;
        KeptFile file;
        QMap<QString, Texts> forms;
        bool isChanged = false;
    };
    FormTexts();
    Desk &desk(const Workspace &workspace);
    void save();

    QMap<QString, Desk> desks_; // by the workspace's handle
    QTimer saving_;
};

// The fields of one form view that a person types into.
class FormFields : public QObject {
    Q_OBJECT

public:
    FormFields(QQuickItem *view, const QString &form, const Workspace &workspace);

private:
    void find(QQuickItem *item);
    Q_SLOT void keep();

    const QString form_;
    const Workspace workspace_;
    QMap<QString, QPointer<QQuickItem>> fields_;
};
