#include "Chat/Composer/SlashChoice.h"

void SlashChoice::setText(const QString &text)
{
    if (text == text_)
        return;
    if (text.startsWith('/') && !text_.startsWith('/')) {
        all_.clear();
        if (commands_.isCallable())
            for (const QVariant &item : commands_.call().toVariant().toList())
                all_.append(item.value<SlashItem>());
    }
    text_ = text;
    show(SlashMenu::offered(text, all_).value_or(QList<SlashItem>()));
}

void SlashChoice::show(const QList<SlashItem> &items)
{
    set_count(items.size());
    if (items.isEmpty())
        return; // the rows stay while the menu fades
    items_.show(items);
    point(0);
}

void SlashChoice::move(int step)
{
    if (count() > 0)
        point((lit() + step + count()) % count());
}

void SlashChoice::point(int at)
{
    set_lit(at);
    set_litItem(items_.rows().value(at));
}
