#pragma once

#include "Made/Previews/FilePicture.h"
#include "Platform/Observed.h"
#include "Platform/Task.h"
#include "Themes/Drawing.h"

#include <QTimer>

// A file as it looks, drawn into the item: see FilePicture. The picture comes a moment later. Until then the old one stays, but that of
// another file not for long.
class FileLook : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(QString, file)
    DRAWN(int, edge, 240) // how large the picture is needed
    DRAWN(int, page, 0) // of a document
    DRAWN(QVariant, revision) // another value looks whether the file has changed
    DRAWN(bool, fills, false) // the item, so that something may be cut off; else it is shown whole
    DRAWN(bool, grows, true) // a small one becomes as large as the item
    DRAWN(bool, startsAtCorner, false) // what is cut off lies at the right and below
    DRAWN(double, radius, 0)
    DRAWN(bool, isFlatBelow, false) // only the corners above are round
    OBSERVED(bool, isThere)
    OBSERVED(bool, isRead) // the file was looked at, whatever came of it
    OBSERVED(QSizeF, natural) // how large the original is

public:
    explicit FileLook(QQuickItem *parent = nullptr);

protected:
    void componentComplete() override;
    void itemChange(ItemChange change, const ItemChangeData &data) override;
    void draw(QPainter &painter, const QSizeF &size) const override;

private:
    void look();

    QImage image_;
    QTimer another_; // runs while that of another file is shown
    Errand errand_;
};
