#include "Chat/Composer/ChatDrop.h"

#include <gtest/gtest.h>

TEST(ChatDrop, SaysWhatAChatTakes)
{
    const ChatDrop::Kind picture = ChatDrop::kind("/a/b.PNG"), pdf = ChatDrop::kind("/a/b.pdf"), other = ChatDrop::kind("/a/b.zip");
    const struct {
        QList<ChatDrop::Kind> kinds;
        QStringList inputs;
        ChatDrop::Verdict verdict;
    } cases[] = {
        {{}, {}, {false, "There's nothing here to add to the chat."}},
        {{picture, other}, {}, {false, "Only images and PDFs can be added to a chat."}},
        {{picture, pdf}, {"text", "Image"}, {false, "Opus doesn't take PDFs."}},
        {{picture}, {"text"}, {false, "Opus doesn't take images."}},
        {{picture, picture, pdf}, {}, {true, "Drop to add 3 files to the chat"}},
        {{pdf}, {"pdf"}, {true, "Drop to add this PDF to the chat"}},
        {{picture}, {"image"}, {true, "Drop to add this image to the chat"}},
    };
    for (const auto &[kinds, inputs, verdict] : cases)
        EXPECT_EQ(ChatDrop::verdict(kinds, "Opus", inputs), verdict) << qPrintable(verdict.words);
}
