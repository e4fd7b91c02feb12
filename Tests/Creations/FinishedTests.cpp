/*
 * Runs stage steps from one-line commands in the test's own folder, then opens what they made to
 * check it. PDFs are read back through Qt's PDF module, docx and xlsx files are unpacked as the
 * zip archives they are, and frames of the film are fetched with ffmpeg. A step's outcome is a
 * string: its failure message, or nothing when it went through. Inputs are written into the folder
 * before the step that reads them, and later steps in a test may build on files that are already
 * there.
 */
#include "Creations/Services.h"
#include "Creations/StageStep.h"
#include "Failing.h"
#include "FolderTest.h"
#include "Formats/Archive.h"
#include "Platform/Json.h"
#include "Platform/Programs/Programs.h"
#include "Wait.h"

#include <QImage>
#include <QPdfDocument>

class FinishedFiles : public FolderTest {
protected:
    // The title is a constant with an ampersand in it, so that a test can tell whether it was
    // escaped in the XML it ends up in. Steps that take their title from a file of their own, such
    // as outline.json, don't show it.
    QString build(const QString &line) const
    {
        return failure([&] { StageSteps::take(StageSteps::read(line), {.title = "Q&A", .folder = folder.path()}); });
    }

    // The text of each page.
    QStringList pages(const QString &pdf) const
    {
        // simplified() turns line breaks and runs of spaces into single spaces, so expectations
        // don't depend on where a line wraps. A PDF that can't be loaded has no pages and gives an
        // empty list, so check the size before indexing.
        QPdfDocument document;
        document.load(folder.filePath(pdf));
        QStringList pages;
        for (int at = 0; at < document.pageCount(); ++at)
            pages.append(document.getAllText(at).text().simplified());
        return pages;
    }

    QString unpacked(const QString &file, const QString &part) const
    {
        // For out/a.docx the parts go to unpacked/out/a.docx/ and the copy to
        // unpacked/out/a.docx.zip, so the folder has to be made before the copy. QFile::copy
        // doesn't overwrite: a second call for the same name reads the first package again. A test
        // that builds another workbook therefore needs another file name.
        const QString place = folder.filePath("unpacked/" + file), package = place + ".zip";
        Files::makeFolder(place);
        QFile::copy(folder.filePath(file), package);
        Archive::unpack(package, place, 1'000'000);
        return Files::existingText(place + '/' + part);
    }
};

TEST_F(FinishedFiles, NeedTheirFilesInsideTheCreation)
{
    // Each line breaks the rule in its own way: no output named, a path that climbs out, an
    // absolute path, and two inputs without a workbook to write. The message quotes the whole
    // line.
    for (const char *line : {"typeset notes.md", "docx ../a.md out.docx", "bind /tmp/pics book.pdf", "xlsx a.csv b.json"})
        EXPECT_EQ(build(line), QString("“%1” needs its files, as paths inside the creation.").arg(line));
    write("blank.md", " \n");
    // An input that is blank or absent isn't a failure here: the step passes without writing a
    // file, which the listing below confirms.
    for (const char *line :
        {"typeset blank.md a.pdf", "docx none.md a.docx", "bind none a.pdf", "icon none.png a", "record none a.json a.mp4"})
        EXPECT_EQ(build(line), "") << line;
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("blank.md"));
}

TEST_F(FinishedFiles, AreTypesetAsTheirKindWantsIt)
{
    write("outline.json", R"({"title": "The Sea", "author": "Ann"})");
    // 900 words are too many for one page, so chapter Two has to run on.
    write("book.md", "# One\n\nThe **first** [chapter](x).\n\n# Two\n\n" + QByteArray("word ").repeated(900));
    EXPECT_EQ(build("typeset book.md book.pdf"), "");
    const QStringList book = pages("book.pdf");
    // A title page, one page for chapter One and at least two for chapter Two make 4. It is an
    // ASSERT because the lines below index into the list.
    ASSERT_GE(book.size(), 4);
    EXPECT_EQ(book[0], "The Sea by Ann");
    EXPECT_TRUE(book[1].contains("One") && book[1].contains("The first chapter.") && !book[1].contains("Two")) << qPrintable(book[1]);
    EXPECT_TRUE(book[2].contains("Two"));
    // Joined with a space, so that words on either side of a page break stay apart. Exactly 900
    // means none was lost or printed twice at a break.
    EXPECT_EQ(book.join(' ').count("word"), 900);

    // As a document, the same text has no title page and its chapters follow each other on one
    // page.
    EXPECT_EQ(build("typeset book.md letter.pdf document"), "");
    EXPECT_TRUE(pages("letter.pdf")[0].startsWith("One The first chapter. Two word"));
    // 300 letters without a space offer no place to wrap, in a paragraph and in a line that begins
    // like a table row. Both have to be broken inside the word to stay on the page.
    write("long.md", "See " + QByteArray(300, 'x') + "\n\n| " + QByteArray(300, 'y'));
    EXPECT_EQ(build("typeset long.md long.pdf document"), "");
    QPdfDocument wide;
    wide.load(folder.filePath("long.pdf"));
    EXPECT_LE(wide.getAllText(0).boundingRectangle().right(), 525); // where the margin begins
    write("a.fountain", "Title: Storm\nAuthor: Bo\n\nint. house - day\n\nBOB\nHello.");
    EXPECT_EQ(build("typeset a.fountain a.pdf"), "");
    EXPECT_EQ(pages("a.pdf").mid(0, 1), QStringList("STORM Written by Bo"));
    EXPECT_TRUE(pages("a.pdf")[1].contains("INT. HOUSE - DAY BOB Hello."));
}

TEST_F(FinishedFiles, OpenInOfficePrograms)
{
    // The \x07 is a control character, which XML 1.0 doesn't allow, so it has to be gone from the
    // text. Two spaces before the line break ask for a hard break, and the second list begins at
    // 3.
    write("a.md", "Hi\x07 **A < B**  \nthere\n\n1. One\n2. Two\n\nThen:\n\n3. Three\n\nEnd [site](https://x.test/?a&b \"Title\")");
    EXPECT_EQ(build("docx a.md out/a.docx"), "");
    EXPECT_TRUE(unpacked("out/a.docx", "docProps/core.xml").contains("<dc:title>Q&amp;A</dc:title>"));
    EXPECT_TRUE(unpacked("out/a.docx", "word/document.xml")
                    .contains("Hi </w:t></w:r><w:r><w:rPr><w:b/></w:rPr><w:t xml:space=\"preserve\">A &lt; B</w:t>"));
    EXPECT_TRUE(unpacked("out/a.docx", "word/document.xml").contains("<w:br/><w:t xml:space=\"preserve\">there</w:t>"));
    EXPECT_TRUE(
        unpacked("out/a.docx", "word/_rels/document.xml.rels").contains("Target=\"https://x.test/?a&amp;b\" TargetMode=\"External\""));

    // The second list has to open with 3, so its numbering carries a start override instead of
    // counting from the shared definition.
    EXPECT_TRUE(unpacked("out/a.docx", "word/numbering.xml")
                    .contains("<w:num w:numId=\"3\"><w:abstractNumId w:val=\"1\"/><w:lvlOverride "
                              "w:ilvl=\"0\"><w:startOverride w:val=\"3\"/>"));

    // The quotes keep 12,5 together as one field. It isn't read as a number, so it stays text even
    // in a number column, and the Sum beside it keeps its plain 9 without a formula.
    write("a.csv", "Item,Price,Qty,Sum,Day\nPen,2,3,6,2024-03-01\nInk,\"12,5\",1,9,soon\n");
    write("a.json",
        R"({"title": "'24: Ann's'", "columns": [{"name": "Item"}, {"name": "Price", "type": "number"}, {"name": "Qty", "type": "number"},
        {"name": "Sum", "formula": "[ Price ] × [Qty]"}, {"name": "Day", "type": "date"}], "totals": [{"label": "All", "column": "Sum"}]})");
    EXPECT_EQ(build("xlsx a.csv a.json a.xlsx"), "");
    // The colon goes as well, since sheet names can't hold one, while the apostrophe inside Ann's
    // stays.
    EXPECT_TRUE(unpacked("a.xlsx", "xl/workbook.xml").contains("<sheet name=\"24 Ann's\"")); // Excel takes no apostrophe at its ends
    const QString sheet = unpacked("a.xlsx", "xl/worksheets/sheet1.xml");
    // The date 2024-03-01 is stored as 45352, the days since 1899-12-30. The data fills rows 2 and
    // 3 and the total stands in row 5 after an empty row, with its label in the column before the
    // sum.
    for (const char *part : {"<c r=\"B2\"><v>2.0</v></c>", "<c r=\"D2\"><f>B2 * C2</f><v>6.0</v></c>", "<c r=\"D3\"><v>9.0</v></c>",
             "<c r=\"E2\" s=\"2\"><v>45352.0</v></c>", "<c r=\"B3\" t=\"inlineStr\"><is><t xml:space=\"preserve\">12,5</t></is></c>",
             "<row r=\"5\"><c r=\"C5\" t=\"inlineStr\" s=\"1\"><is><t xml:space=\"preserve\">All</t></is></c><c r=\"D5\" "
             "s=\"1\"><f>SUM(D2:D3)</f></c></row>"})
        EXPECT_TRUE(sheet.contains(part)) << part << '\n' << qPrintable(sheet);

    // What is filled in later is worked out then, and names stay readable beside it.
    write("c.csv", "Item,Kilos,Price,Cost\nApfelkuchen (Stück),0.5,0.25,0.13\nCups,1,,\n");
    // In the filled row 0.5 * 0.25 is 0.125, written as 0.13, so the column's formula rounds to 2
    // places.
    write("c.json",
        R"({"columns": [{"name": "Item"}, {"name": "Kilos"}, {"name": "Price"}, {"name": "Cost", "formula": "[Kilos] * [Price]"}]})");
    EXPECT_EQ(build("xlsx c.csv c.json c.xlsx"), "");
    const QString later = unpacked("c.xlsx", "xl/worksheets/sheet1.xml");
    // Cups has no price yet, so COUNT finds one number of two and the cell shows an empty text,
    // hence t="str". The first column is 21 wide: the 19 characters of its longest name and 2
    // more.
    EXPECT_TRUE(later.contains("<c r=\"D3\" t=\"str\"><f>IF(COUNT(B3,C3)&lt;2,&quot;&quot;,ROUND(B3 * C3,2))</f></c>") &&
        later.contains("<c r=\"B3\"><v>1.0</v></c>") && later.contains("<col min=\"1\" max=\"1\" width=\"21\""))
        << qPrintable(later);

    // What was rounded is rounded in the spreadsheet, too: its total is the one that was checked.
    write("b.csv", "Net,VAT\n20.36,3.87\n100,19\n");
    write("b.json",
        R"({"title": "👍👍👍👍👍👍👍👍👍👍👍👍👍👍👍👍👍👍👍👍",
        "columns": [{"name": "Net", "type": "number"}, {"name": "VAT", "formula": "[Net] * 0.19"}]})");
    EXPECT_EQ(build("xlsx b.csv b.json b.xlsx"), "");
    // 20.36 * 0.19 is 3.8684 and the file says 3.87, so the formula has to round to give the same
    // number.
    EXPECT_TRUE(unpacked("b.xlsx", "xl/worksheets/sheet1.xml").contains("<f>ROUND(A2 * 0.19,2)</f><v>3.87</v>"));
    // Each thumb takes two UTF-16 units, so 15 of them fill 30 places. A sixteenth would need 32,
    // and cutting at 31 would split it in half.
    EXPECT_TRUE(unpacked("b.xlsx", "xl/workbook.xml").contains("<sheet name=\"" + QString("👍").repeated(15) + '"')); // 31 places
}

TEST_F(FinishedFiles, ArePicturesBoundAndMadeIntoIcons)
{
    QImage picture(600, 600, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    Files::makeFolder(folder.filePath("pages"));
    picture.save(folder.filePath("pages/2.png"));
    // scaled() ignores the proportions by default, so the square becomes exactly 300 by 200. The
    // capital suffix has to be recognised as a picture too.
    picture.scaled(300, 200).save(folder.filePath("pages/10.JPG"), "jpeg");
    EXPECT_EQ(build("bind pages comic.pdf"), "");
    QPdfDocument comic;
    comic.load(folder.filePath("comic.pdf"));
    ASSERT_EQ(comic.pageCount(), 2);
    EXPECT_EQ(comic.pagePointSize(0).toSize(), QSize(300, 200));
    EXPECT_GT(comic.render(1, {60, 60}).pixelColor(30, 30).blue(), 250);

    EXPECT_EQ(build("icon pages/10.JPG AppIcon"), "An icon's picture is square, 1024 by 1024 pixels: 10.JPG is 300 by 200.");
    // 600 by 600 is taken although it is below 1024: what was refused above is the shape.
    EXPECT_EQ(build("icon pages/2.png AppIcon"), "");
    const QImage icon(folder.filePath("AppIcon/icon-mac-256.png"));
    EXPECT_EQ(icon.size(), QSize(256, 256));
    // Near the corner the icon is transparent and in its middle it is blue, so the picture isn't
    // simply scaled to fill the square.
    EXPECT_EQ(icon.pixelColor(27, 27).alpha(), 0);
    EXPECT_EQ(icon.pixelColor(128, 128), QColor(Qt::blue));
    EXPECT_EQ(JsonText::read(*Files::read(folder.filePath("AppIcon/Contents.json"))).value()["images"].size(), 11);
}

TEST_F(FinishedFiles, FilmAPageThatMoves)
{
    const auto record = [&](const QString &words) { return awaited([&] { return build("record " + words); }); };
    // step-end holds red for the whole 0.1 seconds and then jumps, and forwards keeps the blue. No
    // mixed colours appear between them, so a single frame shows whether the time is right.
    write("piece/index.html",
        "<style>body { margin: 0; background: red; animation: to 0.1s step-end forwards; } @keyframes to { to { background: blue; } "
        "}</style>");
    write("still/index.html", "<p>Still</p>");
    // The width is odd on purpose: video with halved colour planes needs even sides.
    write("a.json", R"({"duration": 0.2, "width": 321, "height": 160})");
    EXPECT_EQ(record("piece a.json out/film.mp4"), "");
    const auto pixel = [&](const char *second) {
        // Takes one frame and crops it to the pixel in its middle, written as three raw bytes:
        // red, green, blue. The change to rgb24 comes before the crop, which would otherwise round
        // its size to that of the colour planes.
        return Programs::run({.program = "ffmpeg",
                                 .arguments = {"-v", "error", "-ss", second, "-i", folder.filePath("out/film.mp4"), "-frames:v", "1", "-vf",
                                     "format=rgb24,crop=1:1", "-f", "rawvideo", "-pix_fmt", "rgb24", "-"}},
            {.time = std::chrono::seconds(60)})
            .output;
    };
    const QByteArray before = pixel("0.06"), after = pixel("0.1");
    ASSERT_TRUE(before.size() == 3 && after.size() == 3);
    // The casts matter: where char is signed, a full 0xFF would compare as -1. The limits leave
    // room for what lossy encoding does to a colour.
    EXPECT_TRUE(uchar(before[0]) > 240 && uchar(before[2]) < 15) << qPrintable(before.toHex());
    EXPECT_TRUE(uchar(after[0]) < 15 && uchar(after[2]) > 240) << qPrintable(after.toHex());
    EXPECT_TRUE(record("still a.json out/film.mp4").startsWith("Nothing on the page could be recorded moving."));
    // The failed recording used the same output name, so this shows that the earlier film is still
    // there and that no partial or hidden file was left beside it.
    EXPECT_EQ(QDir(folder.filePath("out")).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot), QStringList("film.mp4"));
    write("a.json", R"({"duration": 120.5})");
    EXPECT_EQ(record("piece a.json out/film.mp4"), "The piece is 120 seconds long; at most 120 are recorded.");
    Services::stopAll();
}
