#pragma once

#include <QQmlEngine>
#include <QQuickTextDocument>

// A link in a text, by its first position and the one behind it.
struct TextLink {
    Q_GADGET
    QML_VALUE_TYPE(textLink)
    Q_PROPERTY(int start MEMBER start)
    Q_PROPERTY(int end MEMBER end)
    Q_PROPERTY(QString address MEMBER address) // empty when there is none
public:
    int start = 0;
    int end = 0;
    QString address{};
};

// Finds the links of a text for the keyboard.
class TextLinks : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // The first one that begins at that position or later, or the last one that ends there or earlier.
    Q_INVOKABLE static TextLink next(QQuickTextDocument *document, int from, bool isForward);
};
