#pragma once

#include <QString>
#include <QUrl>

// A web page as plain text for a language model.
namespace HTMLText {

struct Page {
    QString title;
    QString text; // headings as "## …", list items as "- …", links with their address behind them
    bool operator==(const Page &) const = default;
};
Page extract(const QString &html, const QUrl &base = {});

// "&amp;" as "&". What isn't known stays as it is written.
QString decoded(const QString &text);

}
