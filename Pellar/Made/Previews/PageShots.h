#pragma once

#include <QDateTime>
#include <QImage>

// Pictures of local web pages as their readers first see them. They are kept until the page changes.
namespace PageShots {

// Null when the page can't be drawn. Takes its time, and ends with `Cancelled` when the work is stopped.
QImage picture(const QString &page);

// Under which the picture is kept. It changes with the page and with the files beside it; empty when there is no such page.
QString name(const QString &page);
QString name(const QString &path, const QDateTime &changed);

}
