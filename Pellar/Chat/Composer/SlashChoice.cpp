#include "Chat/Composer/SlashChoice.h"

void SlashChoice::setCommands(SlashCommands *commands)
{
    if (commands_)
        commands_->disconnect(this);
    commands_ = commands;
    if (commands)
        connect(commands, &SlashCommands::itemsChanged, this, &SlashChoice::offer);
}

void SlashChoice::setText(const QString &text)
{
    if (text == text_)
        return;
    if (commands_ && text.startsWith('/') && !text_.startsWith('/'))
        commands_->refresh();
    text_ = text;
    offer();
}

void SlashChoice::offer()
{
    show(SlashMenu::offered(text_, commands_ ? commands_->items() : QList<SlashItem>()).value_or(QList<SlashItem>()));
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
