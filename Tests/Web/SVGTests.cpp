#include "Platform/Files.h"
#include "Wait.h"
#include "Web/SVGEmbed.h"
#include "Web/SVGPicture.h"

#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

static QByteArray png(QSize size, Qt::GlobalColor colour)
{
    QImage image(size, QImage::Format_RGB32);
    image.fill(colour);
    QTemporaryDir folder;
    image.save(folder.filePath("a.png"));
    return *Files::read(folder.filePath("a.png"));
}

TEST(SVGPicture, ReadsTheSizeFromTheOpeningTag)
{
    for (const auto &[tag, size] : std::initializer_list<std::pair<const char *, QSizeF>>{
             {"<?xml?><svg width='100' viewBox='0 0 800 600'>", {800, 600}},
             {"<svg viewBox = \"0,0,800,600\">", {800, 600}},
             {"<svg viewBox='0 0 800 0' stroke-width='3' width='120px' height='80px'>", {120, 80}},
             {"<svg width='50%' height='80'>", {1024, 1024}},
             {"<svg width='120' height='80'", {1024, 1024}},
             {"<SVG width='120' height='80'>", {1024, 1024}},
         })
        EXPECT_EQ(SVGPicture::size(tag), size) << tag;
}

TEST(SVGPicture, DrawsARegionWithPicturesOfItsFolderAlone)
{
    const QTemporaryDir home;
    const QString folder = home.filePath("drawings");
    QDir().mkdir(folder);
    Files::write(home.filePath("outside.png"), png({10, 10}, Qt::red));
    Files::write(folder + "/inside.png", png({10, 10}, Qt::blue));
    QFile::link(home.filePath("outside.png"), folder + "/link.png");
    // Right half: green, with what it may show in its upper part and what it mustn't in its lower.
    Files::write(folder + "/a.svg",
        "<svg xmlns='http://www.w3.org/2000/svg' width='100' height='50'><rect x='50' width='50' height='50' fill='lime'/>"
        "<image href='inside.png' x='50' width='10' height='10'/><image href='../outside.png' x='50' y='25' width='10' height='10'/>"
        "<image href='link.png' x='70' y='25' width='10' height='10'/>"
        "<script>document.documentElement.innerHTML = ''</script></svg>");
    const QByteArray picture = awaited([&] { return SVGPicture::picture(folder + "/a.svg", folder, 400, {0.5, 0, 0.5, 1}); });
    const QImage image = QImage::fromData(picture);
    ASSERT_EQ(image.size(), QSize(400, 400));
    EXPECT_GT(image.pixelColor(40, 40).blue(), 240);
    for (const QPoint point : {QPoint(40, 240), QPoint(200, 240), QPoint(390, 390)})
        EXPECT_GT(image.pixelColor(point).green(), 200);
}

TEST(SVGPicture, DrawsAFolderUntilOneFails)
{
    const QTemporaryDir folder;
    const auto drawAll = [&] { return awaited([&] { return SVGPicture::drawAll(folder.path()); }); };
    EXPECT_EQ(drawAll(), QDir(folder.path()).dirName() + " has no SVG files in it yet.");
    const QByteArray drawing = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 30 20'/>";
    Files::write(folder.filePath("A.SVG"), drawing);
    Files::write(folder.filePath("b.svg"), "no drawing");
    Files::write(folder.filePath("c.svg"), drawing);
    Files::write(folder.filePath(".hidden.svg"), drawing);
    EXPECT_EQ(drawAll(), "b.svg couldn't be drawn as a picture: It isn't an SVG file.");
    EXPECT_EQ(QDir(folder.path()).entryList({"*.jpg"}, QDir::Files | QDir::Hidden), QStringList{"A.jpg"});
    Files::write(folder.filePath("b.svg"), "<svg xmlns='http://www.w3.org/2000/svg'>\n<text>Tea & cake</text></svg>");
    EXPECT_EQ(drawAll(),
        "b.svg couldn't be drawn as a picture: It isn't well-formed XML: error on line 2 at column 12: xmlParseEntityRef: no name");
    EXPECT_EQ(QImage(folder.filePath("A.jpg")).size(), QSize(30, 20));
}

TEST(SVGEmbed, PutsLinkedPicturesIntoTheCopies)
{
    const QTemporaryDir home;
    const QString creation = home.filePath("creation"), pages = creation + "/pages", copies = creation + "/build/pages";
    for (const QString &folder : {pages, copies})
        QDir().mkpath(folder);
    const auto embed = [&] { return SVGEmbed::embed(pages, copies, creation); };
    EXPECT_EQ(embed(), "pages has no SVG files in it yet.");
    Files::write(creation + "/my picture.png", png({1, 1}, Qt::blue));
    const QString data = "data:image/png;base64," + Files::read(creation + "/my picture.png")->toBase64();
    const QString text =
        "<svg><use href=\"#a\"/><image x='1'\n xlink:href = '%1' href=\"%1\"/><image href='data:,x'/><image href=''/></svg>";
    Files::write(pages + "/1.svg", text.arg("../my%20picture.png").toUtf8());
    Files::write(copies + "/old.svg", "");
    Files::write(copies + "/old.jpg", "");
    Files::write(copies + "/notes.txt", "");
    EXPECT_EQ(embed(), std::nullopt);
    EXPECT_EQ(Files::readText(copies + "/1.svg"), text.arg(data));
    EXPECT_EQ(QDir(copies).entryList(QDir::Files), (QStringList{"1.svg", "notes.txt"}));

    Files::write(creation + "/words.txt", "words");
    Files::write(home.filePath("outside.png"), png({1, 1}, Qt::red));
    QFile::link(home.filePath("outside.png"), creation + "/link.png");
    for (const auto &[link, why] : std::initializer_list<std::pair<QString, QString>>{
             {"../../outside.png", ", which is outside the creation's folder."},
             {"../link.png", ", which is outside the creation's folder."},
             {"..", ", which is outside the creation's folder."},
             {"%6Done.png", ", which isn't there."},
             {"../words.txt", ", which isn't a picture."},
         }) {
        Files::write(pages + "/1.svg", text.arg(link).toUtf8());
        EXPECT_EQ(embed(), "1.svg links to " + link + why);
    }
}
