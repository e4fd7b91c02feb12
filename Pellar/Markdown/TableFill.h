#pragma once

#include "Markdown/Reply.h"
#include "Platform/Observed.h"

#include <QPointer>
#include <QQuickTextDocument>
#include <QTextTable>

// Puts a table into the document of a TextEdit, as wide as its words want and the room allows.
class TableFill : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QQuickTextDocument *document MEMBER document_ WRITE setDocument)
    DRAWN(ReplyTable, table)
    DRAWN(double, room, 0)
    OBSERVED(double, width)
    OBSERVED(bool, hasLinks)
    OBSERVED(QList<double>, tops) // where each row begins

public:
    void setDocument(QQuickTextDocument *document);

private:
    void redraw();
    void fit();
    void measure();

    QQuickTextDocument *document_ = nullptr;
    QPointer<QTextTable> drawn_;
    ReplyTable filled_;
};
