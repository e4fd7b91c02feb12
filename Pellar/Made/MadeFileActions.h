#pragma once

#include "Made/MadeFile.h"
#include "Platform/Observed.h"

#include <QPointer>
#include <QQuickItem>
#include <QTimer>

namespace MadeAction {
Q_NAMESPACE
QML_ELEMENT

enum Value { Details, Save, Copy, Share, Look, Show };
Q_ENUM_NS(Value)

// What a tooltip says of it.
QString help(Value action, MadeFileKind::Value kind);

}

// What the user can do with a made file. Other programs get an earlier version as a copy under the file's own name: what they save
// doesn't change what the chat keeps. What was begun goes on when the view is gone: a chat moves on while a large film is saved.
class MadeFileActions : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString content MEMBER content_ NOTIFY fileChanged) // the file itself: MadeFile::content
    Q_PROPERTY(QString name MEMBER name_ NOTIFY fileChanged) // what it is called
    OBSERVED(bool, isCopied) // a moment ago
    OBSERVED(QString, trouble) // why it couldn't be saved

public:
    explicit MadeFileActions(QObject *parent = nullptr);
    Q_SIGNAL void fileChanged();

    Q_INVOKABLE void copy(); // to the clipboard
    Q_INVOKABLE void saveAs(QQuickItem *view); // asks where
    Q_INVOKABLE void save(const QString &destination);
    Q_INVOKABLE void open(); // with the program that the user has for it
    Q_INVOKABLE void openWith(); // asks with which
    Q_INVOKABLE void mail();
    Q_INVOKABLE void drag(QQuickItem *view); // out of the program, for as long as the button is held
    // Points at it in its folder. `place` is where it was made: whatever lies there now is shown first.
    Q_INVOKABLE void show(const QString &place = {});
    Q_INVOKABLE void forgetTrouble() { set_trouble({}); }

    Q_INVOKABLE static QString help(MadeAction::Value action, MadeFileKind::Value kind) { return MadeAction::help(action, kind); }

private:
    void lend(const std::function<void(const QString &file)> &then);
    static void save(const QString &content, const QString &destination, const QPointer<MadeFileActions> &hand);

    QString content_, name_;
    QTimer moment_;
};
