#include "Home/GivenFiles.h"

#include <QFileInfo>
#include <QQuickWindow>

void GivenFiles::add(const QList<QUrl> &addresses)
{
    QStringList all = files();
    for (const QUrl &address : addresses) {
        const QString file = address.toLocalFile(); // empty for what lies on no disk
        if (!file.isEmpty() && QFileInfo(file).isFile() && !all.contains(file))
            all += file;
    }
    set_files(all);
}

void GivenFiles::choose(QQuickItem *view)
{
    if (!dialog_) {
        dialog_ = new QFileDialog(nullptr, "Documents and pictures for Pellar to use in this work.");
        dialog_->setAttribute(Qt::WA_DeleteOnClose);
        dialog_->setFileMode(QFileDialog::ExistingFiles);
        dialog_->setLabelText(QFileDialog::Accept, "Add");
        connect(dialog_, &QFileDialog::urlsSelected, this, &GivenFiles::add);
        dialog_->winId();
        dialog_->windowHandle()->setTransientParent(view->window());
        dialog_->setWindowModality(Qt::WindowModal);
    }
    dialog_->show();
    dialog_->raise();
}

void GivenFiles::remove(const QString &file)
{
    QStringList left = files();
    left.removeAll(file);
    set_files(left);
}
