/*
 * Makes the accessible object of a one-line text input and has typing reported for one-line and
 * many-line inputs alike. The factory at the end gets each class name: a line gets the interface
 * here, while a many-line edit gets null, which leaves the answer to the toolkit. While a reader
 * is active, both also get a child object that compares the text before and after each change.
 * That child reads the text through the accessible interface, so for a line it reports only what
 * is displayed.
 */
#include "Themes/SpokenField.h"

#include "Themes/SpokenItem.h"

#include <QQuickWindow>
#include <algorithm>

class SpokenFieldInterface : public SpokenItem, public QAccessibleTextInterface {
public:
    using SpokenItem::SpokenItem;

    QAccessible::Role role() const override { return QAccessible::EditableText; }

    QAccessible::State state() const override
    {
        QAccessible::State state = standing();
        state.readOnly = item()->property("readOnly").toBool();
        state.editable = !state.readOnly;
        state.selectableText = true;
        // 0 is the normal echo mode; each other mode hides what is typed in some way, so it counts
        // as a password.
        state.passwordEdit = item()->property("echoMode").toInt() != 0;
        return state;
    }

    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Value ? words() : SpokenItem::text(kind); }

    void *interface_cast(QAccessible::InterfaceType type) override
    {
        // The cast is needed before the pointer becomes void: the text interface is a second base,
        // so its address differs from that of the whole object.
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface *>(this) : SpokenItem::interface_cast(type);
    }

    int characterCount() const override { return int(words().size()); }
    // A negative end means up to the end of the text. Otherwise end is exclusive: 2 and 5 give the
    // three characters 2, 3 and 4.
    QString text(int start, int end) const override { return words().mid(start, end < 0 ? -1 : end - start); }
    // Behind the last word, the toolkit would look for the end of a word for ever.
    QString textAtOffset(int offset, QAccessible::TextBoundaryType kind, int *start, int *end) const override
    {
        const int last = characterCount() - 1;
        // With "hello", last is 4, so a word asked for at 5, where the cursor stands after typing,
        // is looked up at 4. Single characters keep their offset, or the last letter would be
        // given for the place behind it.
        const bool isBehind = kind != QAccessible::CharBoundary && (offset < 0 || offset > last);
        return QAccessibleTextInterface::textAtOffset(isBehind ? last : offset, kind, start, end);
    }
    QString attributes(int, int *start, int *end) const override
    {
        *start = 0;
        *end = characterCount();
        // The whole text is one stretch without attributes, so a reader that walks from stretch to
        // stretch is done after one step.
        return {};
    }

    int cursorPosition() const override { return item()->property("cursorPosition").toInt(); }
    void setCursorPosition(int position) override { item()->setProperty("cursorPosition", position); }

    int selectionCount() const override { return item()->property("selectedText").toString().isEmpty() ? 0 : 1; }
    void selection(int, int *start, int *end) const override
    {
        *start = item()->property("selectionStart").toInt();
        *end = item()->property("selectionEnd").toInt();
    }
    // The item is known here only as a QQuickItem, so its methods are called by name. There is at
    // most one selection, which is why the index is ignored and adding a selection replaces the
    // old one.
    void setSelection(int, int start, int end) override { QMetaObject::invokeMethod(item(), "select", Q_ARG(int, start), Q_ARG(int, end)); }
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int) override { QMetaObject::invokeMethod(item(), "deselect"); }

    QRect characterRect(int offset) const override
    {
        QRectF place;
        QMetaObject::invokeMethod(item(), "positionToRectangle", Q_RETURN_ARG(QRectF, place), Q_ARG(int, offset));
        // The item gives the place in its own coordinates; it goes to the scene first and is then
        // moved by the window's position. Without a window the rectangle is empty.
        return window() ? item()->mapRectToScene(place).toRect().translated(window()->position()) : QRect();
    }
    int offsetAtPoint(const QPoint &) const override { return -1; }
    // Scrolling is done by moving the cursor, so a reader that asks for it changes where typing
    // goes on.
    void scrollToSubstring(int start, int) override { setCursorPosition(start); }

private:
    // As it is shown: a password stays one.
    QString words() const { return item()->property("displayText").toString(); }
};

// Tells a reader what is typed and deleted where the keyboard is, which the toolkit doesn't.
class TypingTeller : public QObject {
    Q_OBJECT

public:
    explicit TypingTeller(QQuickItem *field) : QObject(field)
    {
        // Taken anew whenever focus comes or goes, because tell() ignores changes without focus.
        // Otherwise text set by the program meanwhile would be reported as typed at the next key.
        const auto look = [this] { known_ = words(); };
        connect(field, &QQuickItem::activeFocusChanged, this, look);
        // Queued also because this constructor runs inside make(), before the field's interface
        // has been returned, and words() asks for that very interface.
        QMetaObject::invokeMethod(this, look, Qt::QueuedConnection); // it may have the keyboard already
        // Only a line has a displayed text apart from its real one. The signals are given as
        // strings since the field's class is found out at run time.
        connect(field, field->inherits("QQuickTextInput") ? SIGNAL(displayTextChanged()) : SIGNAL(textChanged()), this, SLOT(tell()));
    }

private:
    QString words() const
    {
        QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(parent());
        QAccessibleTextInterface *text = spoken ? spoken->textInterface() : nullptr;
        return text ? text->text(0, text->characterCount()) : QString();
    }

    // Finds the common beginning and end of the old and new text; what lies between was removed or
    // inserted. From "cat" to "cart", start is 2 and same is 1, so nothing is gone and "r" came at
    // 2.
    Q_SLOT void tell()
    {
        if (!static_cast<QQuickItem *>(parent())->hasActiveFocus())
            return;
        const QString now = words(), before = std::exchange(known_, now);
        const qsizetype start = std::ranges::mismatch(before, now).in1 - before.begin();
        qsizetype same = 0; // at the end
        // The limit keeps the common end from running into the common beginning. From "aa" to
        // "aaa", start is 2 and the limit 0, so one "a" came at 2; without it, the lengths below
        // would turn negative.
        while (same < std::min(before.size(), now.size()) - start && before[before.size() - same - 1] == now[now.size() - same - 1])
            ++same;
        // The removal goes first, and both events use the same start: from "cat" to "cup", "at"
        // goes at 1, then "up" comes at 1.
        if (const QString gone = before.mid(start, before.size() - same - start); !gone.isEmpty()) {
            QAccessibleTextRemoveEvent event(parent(), int(start), gone);
            QAccessible::updateAccessibility(&event);
        }
        if (const QString come = now.mid(start, now.size() - same - start); !come.isEmpty()) {
            QAccessibleTextInsertEvent event(parent(), int(start), come);
            QAccessible::updateAccessibility(&event);
        }
    }

    QString known_;
};

QAccessibleInterface *SpokenField::make(const QString &className, QObject *object)
{
    const bool isLine = className == "QQuickTextInput";
    // An interface can be made more than once for the same object, so an existing teller is looked
    // for first; two would report each key twice.
    if ((isLine || className == "QQuickTextEdit") && QAccessible::isActive() &&
        !object->findChild<TypingTeller *>({}, Qt::FindDirectChildrenOnly))
        new TypingTeller(static_cast<QQuickItem *>(object));
    return isLine ? new SpokenFieldInterface(object) : nullptr;
}

#include "SpokenField.moc"
