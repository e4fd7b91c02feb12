#pragma once

#include "Chat/Composer/SlashCommands.h"
#include "Platform/Rows.h"

#include <QPointer>

// The commands and skills that are offered while a message begins with "/".
class SlashChoice : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString text READ text WRITE setText)
    // Looked for anew each time a message comes to begin with "/". Without them nothing is offered.
    Q_PROPERTY(SlashCommands *commands READ commands WRITE setCommands)
    Q_PROPERTY(QAbstractItemModel *items READ items CONSTANT)
    OBSERVED(int, count) // 0: nothing is shown
    OBSERVED(int, lit)
    OBSERVED(SlashItem, litItem)

public:
    QAbstractItemModel *items() { return &items_; }
    SlashCommands *commands() const { return commands_; }
    void setCommands(SlashCommands *commands);
    const QString &text() const { return text_; }
    void setText(const QString &text);

    Q_INVOKABLE void move(int step); // past either end it goes on at the other
    Q_INVOKABLE void point(int at);
    Q_INVOKABLE void putAway() { show({}); } // until the text changes

private:
    void offer();
    void show(const QList<SlashItem> &items);

    QString text_;
    QPointer<SlashCommands> commands_;
    Rows<SlashItem, &SlashItem::name> items_;
};
