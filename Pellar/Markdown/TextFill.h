#pragma once

#include "Markdown/DrawnText.h"
#include "Platform/Observed.h"
#include "Themes/Drawing.h"

#include <QQuickTextDocument>

// Puts a text into the document of a TextEdit. It goes there as it is: no reader of Qt's own sees it, which would obey HTML that
// stands in it.
class TextFill : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QQuickTextDocument *document MEMBER document_ WRITE setDocument)
    DRAWN(DrawnText, text)
    DRAWN(double, lineSpacing, 0) // between two lines
    DRAWN(bool, wraps, true)
    OBSERVED(bool, hasLinks)

public:
    void setDocument(QQuickTextDocument *document);

private:
    void redraw();

    QQuickTextDocument *document_ = nullptr;
    DrawnText filled_;
};
