#pragma once

#include "Projects/ProjectRoster.h"
#include "Staff/Personnel.h"

// What a form over the main window makes or changes.
namespace FormKind {
Q_NAMESPACE
QML_ELEMENT

enum Value { Agent, Human, Team, Project, Members, Workspace };
Q_ENUM_NS(Value)

}

struct WindowForm {
    Q_GADGET
    FIELD(int, number)
    FIELD(FormKind::Value, kind)
    FIELD(QString, workspace) // in which it was opened
    FIELD(QString, handle) // of the record that it changes; empty for something new
    FIELD(QVariant, record) // as it stands there now
    FIELD(bool, hasEnded) // it is on its way out
public:
    bool operator==(const WindowForm &) const = default;
};

// The forms that lie over the main window, one at a time. One that is left stays as it is, with all that was typed, until it is opened
// again in the same workspace. Only its own buttons end it.
class WindowForms : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for the main window")
    Q_PROPERTY(QAbstractItemModel *all READ all CONSTANT) // of WindowForm
    OBSERVED(int, shown) // the number of the one that is up, or 0

public:
    WindowForms();

    Rows<WindowForm, &WindowForm::number> *all() { return &all_; }
    // Another workspace is on screen, with these records.
    void enter(const Personnel *personnel, const ProjectRoster *projects);

    Q_INVOKABLE void open(FormKind::Value kind, const QString &handle = {});
    Q_INVOKABLE void edit(const PersonnelChoice &who);
    Q_INVOKABLE void leave();
    void leaveNew(); // unless it changes something
    Q_INVOKABLE void end(int number);
    Q_INVOKABLE void drop(int number); // one that has ended, once it is out of sight
    Q_INVOKABLE void follow(int number, QQuickItem *view) const; // what is typed there outlives the program

private:
    struct Found {
        bool isRead;
        QVariant record;
    };
    Found find(const WindowForm &form) const;
    void follow();
    const WindowForm *row(int number) const;

    QPointer<const Personnel> personnel_;
    QPointer<const ProjectRoster> projects_;
    std::unique_ptr<QObject> followed_; // while it lives, their records are listened to
    Rows<WindowForm, &WindowForm::number> all_;
    int latest_ = 0;
};
