#pragma once

#include <QStringList>
#include <optional>

// What an SVG file holds, for checks of drawings. Elements count by their names without a prefix, wherever they stand.
struct SVGContents {
    std::optional<QString> problem{}; // why it isn't XML. Then the rest is what stands before that.
    QString root{}; // as it is written
    bool isDrawn = false; // the root is an SVG element: browsers show nothing without its namespace
    bool hasViewBox = false;
    bool holdsOthers = false; // scripts, or parts of web pages
    QStringList pictures{}; // where each leads, as it is written; empty when nowhere
    QStringList texts{}; // what each text says

    static SVGContents read(const QByteArray &file);
};
