/*
 * Collects files from drops and a dialog, both through add(), which keeps out folders, missing
 * files and repeats.
 */
#include "Home/GivenFiles.h"

#include "Shared/FileDialog.h"

void GivenFiles::drop(const QList<QUrl> &addresses)
{
    QStringList files;
    for (const QUrl &address : addresses)
        files += address.toLocalFile(); // empty for what lies on no disk
    add(files);
}

void GivenFiles::add(const QStringList &files)
{
    // Checking against the growing list also catches a file that comes twice in one call. The
    // empty paths from drop() fail isFile().
    QStringList all = this->files();
    for (const QString &file : files)
        if (QFileInfo(file).isFile() && !all.contains(file))
            all += file;
    set_files(all);
}

void GivenFiles::choose(QQuickItem *view)
{
    QFileDialog *const dialog = FileDialog::over(view, this, "Documents and pictures for Pellar to use in this work.");
    dialog->setFileMode(QFileDialog::ExistingFiles);
    dialog->setLabelText(QFileDialog::Accept, "Add");
    connect(dialog, &QFileDialog::filesSelected, this, &GivenFiles::add);
    dialog->open();
}

void GivenFiles::remove(const QString &file)
{
    QStringList left = files();
    left.removeAll(file);
    set_files(left);
}
