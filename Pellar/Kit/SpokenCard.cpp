#include "Kit/SpokenCard.h"

#include <QAccessible>

static void read(const QQuickItem *item, QStringList &texts, QStringList &buttons)
{
    if (!item->isVisible())
        return;
    const QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(const_cast<QQuickItem *>(item));
    const QString name = spoken && !spoken->state().invisible ? spoken->text(QAccessible::Name) : QString();
    if (!name.isEmpty() && spoken->role() == QAccessible::Button) {
        buttons.append(name);
        return;
    }
    if (!name.isEmpty() && !texts.join('\n').contains(name))
        texts.append(QStringList{name, spoken->text(QAccessible::Description)}.join('\n').trimmed());
    for (const QQuickItem *child : item->childItems())
        read(child, texts, buttons);
}

QString SpokenCard::words(QQuickItem *card)
{
    QStringList texts, buttons;
    read(card, texts, buttons);
    if (!buttons.isEmpty())
        texts.append((buttons.size() == 1 ? "Button: " : "Buttons: ") + buttons.join(", "));
    return texts.join('\n');
}
