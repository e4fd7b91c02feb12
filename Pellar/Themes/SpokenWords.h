#pragma once

#include <QAccessible>
#include <QQmlEngine>
#include <QQuickItem>

// What a screen reader is told of a plain text: nothing, where what it stands in says the same words.
class SpokenWords : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool areHeard READ areHeard CONSTANT) // there is a reader: without one, texts have no role, which would cost time

public:
    static bool areHeard() { return QAccessible::isActive(); }
    // Gives a text its role, unless its view has decided about that, or it is in a button: the reader hears of each that comes into sight.
    Q_INVOKABLE static void speak(QQuickItem *text);

    // For all texts of the program, also those that are there when a reader comes.
    static void install();
};
