#include "Shared/FileDialog.h"

#include <QQuickItem>
#include <QQuickWindow>

QFileDialog *FileDialog::over(QQuickItem *view, QObject *owner, const QString &title, const QString &folder)
{
    auto *dialog = new QFileDialog(nullptr, title, folder);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    if (owner)
        QObject::connect(owner, &QObject::destroyed, dialog, &QWidget::close);
    dialog->winId(); // makes its window
    dialog->windowHandle()->setTransientParent(view->window());
    // Left behind a window that comes back, it would keep all clicks and keys from it.
    QObject::connect(view->window(), &QWindow::visibleChanged, dialog, [dialog](bool isVisible) {
        if (!isVisible)
            dialog->close();
    });
    return dialog;
}
