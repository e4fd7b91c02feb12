#pragma once

#include "Chat/Composer/SlashMenu.h"
#include "Platform/Observed.h"
#include "Platform/Rows.h"

#include <QJSValue>
#include <QtQml/qqmlregistration.h>

// The commands and skills that are offered while a message begins with "/".
class SlashChoice : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString text READ text WRITE setText)
    // Gives all of them, and is asked each time a message comes to begin with "/".
    Q_PROPERTY(QJSValue commands READ commands WRITE setCommands)
    Q_PROPERTY(QAbstractItemModel *items READ items CONSTANT)
    OBSERVED(int, count) // 0: nothing is shown
    OBSERVED(int, lit)
    OBSERVED(SlashItem, litItem)

public:
    QAbstractItemModel *items() { return &items_; }
    const QJSValue &commands() const { return commands_; }
    void setCommands(const QJSValue &commands) { commands_ = commands; }
    const QString &text() const { return text_; }
    void setText(const QString &text);

    Q_INVOKABLE void move(int step); // past either end it goes on at the other
    Q_INVOKABLE void point(int at);
    Q_INVOKABLE void putAway() { show({}); } // until the text changes

private:
    void show(const QList<SlashItem> &items);

    QString text_;
    QJSValue commands_;
    QList<SlashItem> all_;
    Rows<SlashItem, &SlashItem::name> items_;
};
