#include "Settings/PretendedKeys.h"

#include "AIs/Keys/KeyHealth.h"

PretendedKeys::PretendedKeys(QObject *parent) : QObject(parent)
{
    connect(&VendorKeys::shared(), &VendorKeys::keptChanged, this, &PretendedKeys::show);
    connect(&KeyHealth::shared(), &KeyHealth::pretendedChanged, this, &PretendedKeys::show);
    VendorKeys::shared().read();
    show();
}

void PretendedKeys::show()
{
    QStringList saved = VendorKeys::providers(), pretended;
    saved.removeIf([](const QString &provider) { return !VendorKeys::shared().has(provider); });
    for (const QString &provider : saved)
        if (KeyHealth::shared().pretended().contains(provider.toLower()))
            pretended.append(provider);
    set_saved(saved);
    set_pretended(pretended);
}

void PretendedKeys::pretend(const QString &provider, bool isRefused)
{
    KeyHealth::shared().pretend(provider, isRefused);
}

void PretendedKeys::pretendAll(bool areRefused)
{
    const QStringList all = saved();
    for (const QString &provider : all)
        if (pretended().contains(provider) != areRefused)
            pretend(provider, areRefused);
}
