/*
 * Decides which plain texts a screen reader meets. When a reader becomes active, the watch walks
 * through all Quick windows and speak() gives texts a role, which creates their attached
 * accessible object. The factory answers only for texts that have such an object, and the
 * interface then hides a text whose words are already said by its parent.
 */
#include "Themes/SpokenWords.h"

#include "Themes/SpokenItem.h"

#include <QGuiApplication>
#include <QQmlProperty>
#include <QQuickWindow>

static const QObject *attached(const QObject *item)
{
    const auto found =
        std::ranges::find_if(item->children(), [](const QObject *child) { return child->inherits("QQuickAccessibleAttached"); });
    return found == item->children().end() ? nullptr : *found;
}

class SpokenWordsInterface : public SpokenItem {
public:
    using SpokenItem::SpokenItem;

    // The factory makes this interface only for items with an attached object, so there is one to
    // read the role from.
    QAccessible::Role role() const override { return QAccessible::Role(attached(item())->property("role").toInt()); }

    QAccessible::State state() const override
    {
        QAccessible::State state = standing();
        state.readOnly = true;
        state.invisible = state.invisible || isSaidAround();
        return state;
    }

    QString text(QAccessible::Text kind) const override
    {
        const QString said = SpokenItem::text(kind);
        return said.isEmpty() && kind == QAccessible::Name ? item()->property("text").toString() : said;
    }

private:
    // "save" inside an item named "Save file" counts as said, since part of the name is enough and
    // case is ignored. A window is left out, or a text that repeats its title would vanish. An
    // empty text has nothing to say and is hidden too.
    bool isSaidAround() const
    {
        const QString words = text(QAccessible::Name);
        const QAccessibleInterface *around = parent();
        return words.isEmpty() ||
            (around && around->role() != QAccessible::Window &&
                (around->text(QAccessible::Name).contains(words, Qt::CaseInsensitive) ||
                    around->text(QAccessible::Description).contains(words, Qt::CaseInsensitive)));
    }
};

void SpokenWords::speak(QQuickItem *text)
{
    // This also makes repeated calls harmless, as when the reader is turned off and on again.
    if (attached(text))
        return;
    for (const QQuickItem *around = text->parentItem(); around; around = around->parentItem())
        if (around->inherits("QQuickAbstractButton"))
            return;
    // Writing the role creates the attached object. The text's own context is needed to find the
    // name Accessible among its imports.
    QQmlProperty(text, "Accessible.role", qmlContext(text)).write(QAccessible::StaticText);
}

static QAccessibleInterface *spokenWords(const QString &className, QObject *object)
{
    if (className != "QQuickText")
        return nullptr;
    const QObject *told = attached(object);
    return told && !told->property("ignored").toBool() ? new SpokenWordsInterface(object) : nullptr;
}

static void speakAll(QQuickItem *item)
{
    if (item->inherits("QQuickText"))
        SpokenWords::speak(item);
    for (QQuickItem *child : item->childItems())
        speakAll(child);
}

struct ReaderWatch : QAccessible::ActivationObserver {
    void accessibilityActiveChanged(bool isActive) override
    {
        for (const QWindow *window : QGuiApplication::allWindows())
            if (const auto *view = qobject_cast<const QQuickWindow *>(window); view && isActive)
                speakAll(view->contentItem());
    }
};

void SpokenWords::install()
{
    // Static, because the toolkit keeps the pointer and calls it long after this method has
    // returned.
    static ReaderWatch watch;
    QAccessible::installFactory(spokenWords);
    QAccessible::installActivationObserver(&watch);
}
