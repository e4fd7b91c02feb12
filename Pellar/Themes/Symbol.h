#pragma once

#include "Themes/Drawing.h"

#include <QColor>
#include <QFont>

// A symbol by its name, such as "folder.fill", drawn to stand beside text of the same size.
class Symbol : public Drawing {
    Q_OBJECT
    QML_NAMED_ELEMENT(SymbolDrawing)
    DRAWN(QString, name)
    DRAWN(double, size, 13)
    DRAWN(int, weight, QFont::Normal)
    DRAWN(QColor, color)

public:
    explicit Symbol(QQuickItem *parent = nullptr);

    // Its outline in a square with this side; empty when no symbol has the name.
    static constexpr qreal square = 56;
    static QPainterPath outline(const QString &name);
    static QStringList names();

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
};
