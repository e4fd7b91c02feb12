#include "Providers/Cloud/CloudValues.h"

#include "Platform/Preferences.h"

const CloudValues &CloudValues::known()
{
    static const CloudValues values;
    return values;
}

QUrl CloudValues::chosenAddress()
{
    const QString chosen = Preferences::shared().text("address.pellar-cloud");
    const QUrl address(chosen.isEmpty() ? known().address : chosen, QUrl::StrictMode);
    const bool isSafe = address.scheme() == "https" || (address.scheme() == "http" && address.host() == "127.0.0.1");
    const bool isPlain = address.userInfo().isEmpty() && !address.hasQuery() && !address.hasFragment() &&
        (address.path().isEmpty() || address.path() == "/");
    if (!isSafe || !isPlain || address.host().isEmpty())
        return {};
    return address.adjusted(QUrl::RemovePath);
}
