#include "Platform/Json.h"
#include "Shared/Chats/InboxCard.h"

#include <gtest/gtest.h>

TEST(InboxCard, IsReadAsItWasWritten)
{
    const InboxCard card{.id = QUuid("{6f9619ff-8b86-d011-b42d-00c04fc964ff}"),
        .asked = QDateTime(QDate(2026, 3, 1), QTime(9, 30), Qt::UTC),
        .partner = "Ada",
        .place = {.kind = InboxPlace::Kind::Session, .whose = "one"},
        .note = "checked"};
    const QByteArray written = JsonText::compact(card.json());
    EXPECT_EQ(written,
        R"({"asked":"2026-03-01T09:30:00Z","caller":"","chat":"","id":"6F9619FF-8B86-D011-B42D-00C04FC964FF","note":"checked",)"
        R"("partner":"Ada","place":{"session":{"_0":"one"}},"question":"","request":"","subject":"","tool":"","why":""})");
    EXPECT_EQ(InboxCard::read(*JsonText::read(written)), card);

    for (const char *part : {"place", "tool", "id"}) {
        Json less = card.json();
        less.erase(part);
        EXPECT_EQ(InboxCard::read(less), std::nullopt) << part;
    }
    Json odd = card.json();
    odd["note"] = 3;
    EXPECT_EQ(InboxCard::read(odd), std::nullopt);
}
