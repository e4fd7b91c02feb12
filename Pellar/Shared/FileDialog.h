#pragma once

#include <QFileDialog>

class QQuickItem;

namespace FileDialog {

// The user's dialog for files and folders, in front of the view's window. It goes when it is closed, with that window, and with its owner,
// if it has one. What was chosen comes with `fileSelected` and `filesSelected`: not every dialog tells the addresses, too.
QFileDialog *over(QQuickItem *view, QObject *owner, const QString &title, const QString &folder = QDir::homePath());

}
