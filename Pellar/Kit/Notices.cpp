#include "Kit/Notices.h"

#include "Platform/DesktopNotice.h"
#include "Platform/Errands.h"
#include "Platform/Trouble.h"

void Notices::show(const QString &title, const QString &body)
{
    static Errands &errands = *new Errands; // one may be under way to the very end
    errands.start([=] { return troubleWith([&] { DesktopNotice{.title = title, .text = body}.show(); }); }, [](const auto &) {});
}
