#include "Kit/KeyAnswer.h"

#include <QPointer>
#include <QQuickWindow>

static QList<QQuickItem *> fromRoot(QQuickItem *item)
{
    QList<QQuickItem *> chain;
    for (; item; item = item->parentItem())
        chain.prepend(item);
    return chain;
}

static bool isAbove(QQuickItem *item, QQuickItem *other)
{
    const QList<QQuickItem *> own = fromRoot(item), others = fromRoot(other);
    qsizetype at = 0;
    while (at < own.size() && at < others.size() && own[at] == others[at])
        ++at;
    if (at == own.size() || at == others.size())
        return at == others.size();
    if (own[at]->z() != others[at]->z())
        return own[at]->z() > others[at]->z();
    const QList<QQuickItem *> siblings = own[at - 1]->childItems();
    return siblings.indexOf(own[at]) > siblings.indexOf(others[at]);
}

// Sees the keys of one window before any of its items does.
class KeyDesk : public QObject {
    Q_OBJECT

public:
    static KeyDesk &of(QQuickWindow *window)
    {
        auto *desk = window->findChild<KeyDesk *>({}, Qt::FindDirectChildrenOnly);
        return desk ? *desk : *new KeyDesk(window);
    }

    QList<QPointer<KeyAnswer>> answers;

private:
    explicit KeyDesk(QQuickWindow *window) : QObject(window), window_(window) { window->installEventFilter(this); }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto *press = static_cast<QKeyEvent *>(event);
        const Qt::KeyboardModifiers own = press->key() == Qt::Key_Backtab ? Qt::ShiftModifier : Qt::NoModifier;
        if (press->modifiers() & ~(Qt::KeypadModifier | own) || press->isAutoRepeat())
            return false;
        const QPointer<KeyAnswer> answer = topmost(press->key() == Qt::Key_Enter ? int(Qt::Key_Return) : press->key());
        if (!answer)
            return false;
        emit answer->pressed();
        return true;
    }

    KeyAnswer *topmost(int key)
    {
        answers.removeAll(nullptr);
        KeyAnswer *topmost = nullptr;
        for (KeyAnswer *answer : answers)
            if (answer->key_ == key && answer->isVisible() && answer->isEnabled() && (!topmost || isAbove(answer, topmost)))
                topmost = answer;
        return topmost && !isKept(key, topmost) ? topmost : nullptr;
    }

    // Whether the item that has the keyboard needs the key itself.
    bool isKept(int key, KeyAnswer *answer) const
    {
        QQuickItem *focused = window_->activeFocusItem();
        if (key == Qt::Key_Return && focused &&
            (focused->inherits("QQuickTextEdit") ||
                (focused->inherits("QQuickAbstractButton") && focused->property("visualFocus").toBool())))
            return true;
        for (QQuickItem *item = focused; item; item = item->parentItem())
            if (item->inherits("QQuickPopupItem"))
                return !isAbove(answer, item);
        return false;
    }

    QQuickWindow *window_;
};

void KeyAnswer::itemChange(ItemChange change, const ItemChangeData &data)
{
    if (change == ItemSceneChange) {
        if (window())
            KeyDesk::of(window()).answers.removeAll(this);
        if (data.window)
            KeyDesk::of(data.window).answers.append(this);
    }
    QQuickItem::itemChange(change, data);
}

#include "KeyAnswer.moc"
