#include "Connectors/Calls.h"
#include "FolderTest.h"
#include "Platform/Json.h"

#include <QDateTime>
#include <QImage>

class FileSearchConnector : public FolderTest {
protected:
    ConnectorResult search(Json input) const
    {
        input["folder"] = folder.path();
        return called("spotlight", "search_files", input);
    }
};

TEST_F(FileSearchConnector, FindsNamesWhateverTheirCase)
{
    write("Taxes/Ta\xc3\xa4xe 2026.pdf", "x");
    write("Taxes/Old/letter TAX.txt", QByteArray(1200, 'x'));
    write("Taxes/.hidden/tax 2026.txt", "x");
    write("tax.png", "x");
    QFile::link(folder.filePath("Taxes"), folder.filePath("2026 tax link"));
    QFile old(folder.filePath("Taxes/Old/letter TAX.txt"));
    ASSERT_TRUE(old.open(QIODevice::ReadWrite));
    old.setFileTime(QDateTime(QDate(2024, 2, 3), QTime(12, 0)), QFileDevice::FileModificationTime);
    old.close();

    const QString place = folder.path();
    const ConnectorResult found = search({{"query", "tax LETTER"}});
    EXPECT_EQ(found.text,
        "Found for “tax LETTER” in " + place + ", the latest changed first:\n- " + place +
            "/Taxes/Old/letter TAX.txt (1.2 kB, changed Feb 3, 2024)\n(Only names were searched: this computer keeps no index of what "
            "files say.)");
    EXPECT_EQ(search({{"query", "TAAXE"}, {"kind", "PDF"}, {"names_only", true}}).summary, "1 found");
    EXPECT_EQ(search({{"query", "tax"}, {"kind", "folder"}}).text.count("(a folder"), 1);
    EXPECT_TRUE(search({{"query", "tax"}, {"limit", 0}}).text.contains("\n… and 3 others. Narrow the search"));
    EXPECT_EQ(search({{"query", "tax"}, {"kind", "doc"}}).text,
        "kind is one of: app, audio, folder, image, movie, pdf, presentation, spreadsheet, text.");
    EXPECT_EQ(search({{"query", " "}}).text, "query is needed: the words to find.");
    EXPECT_EQ(search({{"query", "nothing"}}).summary, "None found");
}

TEST_F(FileSearchConnector, TellsWhatAFileIs)
{
    QImage(30, 20, QImage::Format_RGB32).save(folder.filePath("a.png"));
    const QString text = called("spotlight", "file_details", {{"path", folder.filePath("a.png")}}).text;
    EXPECT_TRUE(text.startsWith(folder.filePath("a.png") + "\n- kind: PNG image\n- size: ")) << qPrintable(text);
    EXPECT_TRUE(text.contains("\n- picture: 30 × 20 pixels")) << qPrintable(text);
    EXPECT_TRUE(called("spotlight", "file_details", {{"path", folder.filePath("b.png")}}).text.startsWith("There's nothing at "));
}
