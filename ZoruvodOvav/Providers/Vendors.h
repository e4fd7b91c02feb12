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

// The status that a failure in the midst of a stream would have had outside of it; 400 when the vendor hasn't just too much to do.
qint64 statusOf(const Json &failure);

// Whether the object's "type" is this one.
bool isOf(const Json &object, const char *type);

// A page that a reply cites stands among its sources once. One without a title is called by its address.
void addSource(QList<Source> &sources, const std::optional<QString> &url, const std::optional<QString> &title);

// The line that tells a model which file comes with it.
QString caption(const Attachment &attachment);
std::string base64(const Attachment &attachment);

}
