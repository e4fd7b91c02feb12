#pragma once

#include "Providers/Provider.h"
#include "Web/HTTPSession.h"

// What the conversations with the vendors' own APIs share.
namespace Vendors {

// Where a vendor's API answers. With the preference "address.<provider>" a gateway takes the vendor's place. It gets the user's key: fails
// when somebody on the way there could read that.
QUrl address(const QString &provider, const QString &path);

// The header fields that show a vendor the user's key.
HTTPHeaders keyHeaders(const QString &provider, const QString &apiKey);

// Posts the JSON text and hands over each event of the reply. `onRestart` comes before the events of a reply that was cut short
// come anew.
HTTPReply stream(const QUrl &url, const HTTPHeaders &headers, const QByteArray &body, const OnUpdate &onUpdate,
    const std::function<void()> &onRestart, const std::function<void(const Json &)> &onEvent);

// Whether the object's "type" is this one.
bool isOf(const Json &object, const char *type);

// A page that a reply cites stands among its sources once. One without a title is called by its address.
void addSource(QList<Source> &sources, const std::optional<QString> &url, const std::optional<QString> &title);

// The line that tells a model which file comes with it.
QString caption(const Attachment &attachment);
std::string base64(const Attachment &attachment);

}
