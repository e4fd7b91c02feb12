#include "Chat/Composer/SlashCommands.h"

#include "Platform/Trouble.h"
#include "Records/Skills.h"

SlashCommands::SlashCommands(const Workspace &workspace, bool canBreakOut) :
    SlashCommands([=] { return Workspaces::within(workspace, [&] { return SlashMenu::all(Skills::discover().skills, canBreakOut); }); })
{
}

void SlashCommands::refresh()
{
    errand_ = Errand(read_, [this](std::future<QList<SlashItem>> items) {
        troubleWith([&] { set_items(items.get()); }); // what can't be read isn't offered anew
    });
}
