#pragma once

#include "Platform/Observed.h"

#include <QQuickItem>
#include <QUrl>

// The files that the user gives to a piece of work, of any kind: no folders, and none twice.
class GivenFiles : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QStringList, files)

public:
    explicit GivenFiles(QObject *parent = nullptr) : QObject(parent) { }

    Q_INVOKABLE void drop(const QList<QUrl> &addresses);
    void add(const QStringList &files);
    // Lets the user choose some, in front of the view's window.
    Q_INVOKABLE void choose(QQuickItem *view);
    Q_INVOKABLE void remove(const QString &file);
    void clear() { set_files({}); }
};
