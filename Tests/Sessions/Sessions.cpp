#include "Sessions/Sessions.h"

#include "Platform/Json.h"

QByteArray anthropicReply(const Json &content)
{
    QList<Json> events{{{"type", "message_start"}, {"message", Json::object()}}};
    for (const Json &block : content.is_array() ? content : Json::array({content}))
        events.append(Json{{"type", "content_block_start"}, {"index", events.size() - 1}, {"content_block", block}});
    events.append(Json{{"type", "message_stop"}});
    QByteArray stream;
    for (const Json &event : events)
        stream += "data: " + JsonText::ordered(event) + "\n\n";
    return stream;
}
