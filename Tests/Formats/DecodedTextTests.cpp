#include "Formats/DecodedText.h"

#include <QStringEncoder>
#include <gtest/gtest.h>

TEST(DecodedText, ReadsWhatOtherProgramsWrite)
{
    const QString text = "Größe";
    QStringEncoder wide(QStringConverter::Utf16LE, QStringConverter::Flag::WriteBom);
    const QByteArray utf16 = wide(text), utf8 = text.toUtf8();
    EXPECT_EQ(decodedText(text.toLatin1()), text);
    EXPECT_EQ(decodedText(utf8), text);
    EXPECT_EQ(decodedText("\xEF\xBB\xBF" + utf8), text);
    EXPECT_EQ(decodedText(utf16), text);
    EXPECT_EQ(decodedText(utf8.first(3)), "Gr"); // cut within a letter
    EXPECT_EQ(decodedText(utf8 + '\xff'), text + QChar(QChar::ReplacementCharacter));
    EXPECT_EQ(decodedText("\x93"
                          "10 \x80\x94"),
        "“10 €”");
}
