#pragma once

#include <QImage>
#include <QQuickItem>

// One property of a drawing: a change of it draws anew.
#define DRAWN(Type, name, ...)                                            \
    Q_PROPERTY(Type name READ name WRITE set_##name NOTIFY name##Changed) \
public:                                                                   \
    const Type &name() const                                              \
    {                                                                     \
        return name##_;                                                   \
    }                                                                     \
    void set_##name(const Type &value)                                    \
    {                                                                     \
        if (name##_ == value)                                             \
            return;                                                       \
        name##_ = value;                                                  \
        redraw();                                                         \
        emit name##Changed();                                             \
    }                                                                     \
    Q_SIGNAL void name##Changed();                                        \
                                                                          \
private:                                                                  \
    Type name##_{__VA_ARGS__};

// An item that a painter draws. The picture is kept until something about it changes.
class Drawing : public QQuickItem {
    Q_OBJECT

public:
    explicit Drawing(QQuickItem *parent = nullptr);

protected:
    // Draws an item of this size, in logical pixels from its top left corner.
    virtual void draw(QPainter &painter, const QSizeF &size) const = 0;

    // How far the drawing reaches beyond the item.
    virtual QMarginsF reach() const { return {}; }

    // When all columns but those near the left and right end are alike, the width of such an end. Only one of the columns
    // between them is drawn, and stretched.
    virtual std::optional<qreal> end() const { return {}; }

    void redraw();
    void geometryChange(const QRectF &now, const QRectF &before) override;
    void itemChange(ItemChange change, const ItemChangeData &data) override;
    QSGNode *updatePaintNode(QSGNode *node, UpdatePaintNodeData *) override;

private:
    QImage picture(const QSizeF &size, qreal scale) const;

    bool isStale_ = true;
};
