#include "Formats/Media/ImageMarkup.h"

#include <QBuffer>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>
#include <gtest/gtest.h>

static QByteArray encoded(const QImage &image, const char *format)
{
    QByteArray data;
    QBuffer buffer(&data);
    QImageWriter writer(&buffer, format);
    writer.write(image);
    return data;
}

static QImage decoded(const std::optional<QByteArray> &data, const char *format)
{
    return data ? QImage::fromData(*data, format) : QImage();
}

// White with a black top left quarter.
static QImage picture(int width, int height, QImage::Format format = QImage::Format_RGB32)
{
    QImage image(width, height, format);
    image.fill(Qt::white);
    QPainter(&image).fillRect(0, 0, width / 2, height / 2, Qt::black);
    return image;
}

TEST(ImageMarkup, ShowsPhotosUpright)
{
    // As a camera writes it that was held upright: the picture lies on its side, and a note says so.
    const QByteArray note = QByteArray::fromHex("ffe1002245786966000049492a0008000000010012010300010000000600000000000000");
    const QByteArray photo = encoded(picture(400, 300), "jpeg").insert(2, note);
    EXPECT_EQ(ImageMarkup::size(photo), QSize(300, 400));
    const QImage preview = decoded(ImageMarkup::preview(photo, 100), "jpeg");
    EXPECT_EQ(preview.size(), QSize(75, 100));
    EXPECT_LT(qGray(preview.pixel(70, 5)), 20); // the dark quarter is at the top right now
    const QImage part = decoded(ImageMarkup::cropped(photo, {0.5, 0, 0.5, 0.5}), "png");
    EXPECT_EQ(part.size(), QSize(150, 200));
    EXPECT_LT(qGray(part.pixel(75, 100)), 20);
    const QImage upright = decoded(ImageMarkup::upright(photo)->data, "jpeg");
    EXPECT_EQ(upright.size(), QSize(300, 400));
    EXPECT_LT(qGray(upright.pixel(200, 50)), 20);
    EXPECT_FALSE(ImageMarkup::upright(encoded(picture(400, 300), "jpeg")));
}

TEST(ImageMarkup, PreviewsAreNeverLargerAndLieOnWhite)
{
    QImage clear(40, 3000, QImage::Format_ARGB32);
    clear.fill(Qt::transparent);
    const QImage small = decoded(ImageMarkup::preview(encoded(clear, "png"), 50), "jpeg");
    EXPECT_EQ(small.size(), QSize(1, 50));
    EXPECT_EQ(qGray(small.pixel(0, 0)), 255);
    EXPECT_EQ(decoded(ImageMarkup::preview(encoded(picture(30, 20), "webp"), 50), "jpeg").size(), QSize(30, 20));
}

TEST(ImageMarkup, ReadsThePhotosOfPhones)
{
    // picture(300, 200) as HEIC, which nothing here writes
    const QByteArray data = QByteArray::fromBase64(
        "AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAUNtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAABAAAA"
        "Imlsb2MAAAAAREAAAQABAAAAAAFnAAEAAAAAAAAAnAAAACNpaW5mAAAAAAABAAAAFWluZmUCAAAAAAEAAGh2YzEAAAAAw2lwcnAAAAClaXBjbwAAAHlodmND"
        "AQNwAAAAAAAAAAAAPPAA/P34+AAADwMgAAEAGEABDAH//wNwAAADAJAAAAMAAAMAPLoCQCEAAQAsQgEBA3AAAAMAkAAAAwAAAwA8oAmIDJ35bqSSmubgQEDA"
        "gAAAAwCAAAADAIQiAAEAB0QBwXKwYkAAAAAUaXNwZQAAAAAAAAEsAAAAyAAAABBwaXhpAAAAAAMICAgAAAAWaXBtYQAAAAAAAAABAAEDgQKDAAAApG1kYXQA"
        "AACYKAGvEyGzqRjmyGhT//+646eUYaBykUz89mLv9lM7JjJrN+NcZpSGmeuWlkXAcw3Uih6kjhvAD1AAAAYkoxq/b3fs729+Gv1190pt7t4Vc71C+xtc0UDC"
        "Y+sWPekAWzk8yEUpgAAk4M2Rl5ugAJqAAAADAAADAAAfcIcAAAMAAAMAAAMAAAMAAAMAAAMAAAMAAAMAAAMAKuA=");
    EXPECT_EQ(ImageMarkup::size(data), QSize(300, 200));
    EXPECT_EQ(ImageMarkup::size(QByteArray(data).replace(8, 4, "mif1")), QSize(300, 200)); // of another phone
    EXPECT_EQ(ImageMarkup::compact(data, 0.9)->mediaType, "image/heic");
    const QImage preview = decoded(ImageMarkup::preview(data, 150), "jpeg");
    ASSERT_EQ(preview.size(), QSize(150, 100));
    EXPECT_LT(qGray(preview.pixel(20, 20)), 20);
    EXPECT_GT(qGray(preview.pixel(120, 80)), 235);
}

TEST(ImageMarkup, MakesOnlyOpaquePicturesSmaller)
{
    QImage noise(200, 200, QImage::Format_ARGB32);
    quint32 value = 1;
    for (int y = 0; y < noise.height(); ++y)
        for (int x = 0; x < noise.width(); ++x)
            noise.setPixel(x, y, 0xff000000 | (value = value * 1664525 + 1013904223) >> 8);
    const QByteArray opaque = encoded(noise, "png"), flat = encoded(picture(200, 200), "png");
    noise.setPixel(199, 199, 0x80ffffff);
    const QByteArray translucent = encoded(noise, "png"), jpeg = encoded(noise, "jpeg");
    const QByteArray svg = "\n <?xml version=\"1.0\"?><svg xmlns=\"http://www.w3.org/2000/svg\"/>";
    const auto type = [](const QByteArray &data) {
        const auto compact = ImageMarkup::compact(data, 0.9);
        return compact ? compact->mediaType + (compact->data == data ? " as it was" : "") : "nothing";
    };
    EXPECT_EQ(type(opaque), "image/jpeg");
    EXPECT_EQ(type(flat), "image/png as it was"); // a JPEG is larger
    EXPECT_EQ(type(translucent), "image/png as it was");
    EXPECT_EQ(type(translucent.left(500)), "image/png as it was");
    EXPECT_EQ(type(jpeg), "image/jpeg as it was");
    EXPECT_EQ(type(svg), "image/svg+xml as it was");
    EXPECT_EQ(type("<!--" + QByteArray(1024, ' ') + "--><svg/>"), "nothing");
    EXPECT_EQ(type("%PDF-1.4 <svg"), "nothing");
    EXPECT_EQ(ImageMarkup::size(svg), std::nullopt);
}

TEST(ImageMarkup, CutsOutWholePixels)
{
    const QByteArray square = encoded(picture(101, 101), "png");
    const QImage part = decoded(ImageMarkup::cropped(square, {0.25, 0.25, 0.5, 0.5}), "png");
    EXPECT_EQ(part.size(), QSize(51, 51));
    EXPECT_EQ(qGray(part.pixel(24, 24)), 0);
    EXPECT_EQ(qGray(part.pixel(25, 25)), 255);
    EXPECT_EQ(decoded(ImageMarkup::cropped(square, {0.5, -1, 9, 9}), "png").size(), QSize(51, 101));
    EXPECT_EQ(ImageMarkup::cropped(square, {1, 0, 1, 1}), std::nullopt);
}

TEST(ImageMarkup, DrawsRedOutlines)
{
    using Mark = ImageMarkup::Mark;
    const QImage layer =
        decoded(ImageMarkup::overlay(1200, 960, {{Mark::Shape::Box, 0.25, 0, 0.5, 0.5}, {Mark::Shape::Circle, 0.5, 0.5, 0.5, 0.5}}), "png");
    ASSERT_EQ(layer.size(), QSize(1200, 960));
    const QRgb red = qRgba(255, 26, 26, 255);
    for (const QPoint on : {QPoint(300, 100), {297, 100}, {303, 100}, {600, 3}, {297, 483}, {900, 481}, {601, 720}})
        EXPECT_EQ(layer.pixel(on), red) << on.x() << " " << on.y();
    for (const QPoint beside : {QPoint(295, 100), {304, 100}, {600, 100}, {605, 485}, {900, 720}})
        EXPECT_EQ(qAlpha(layer.pixel(beside)), 0) << beside.x() << " " << beside.y();
    EXPECT_EQ(ImageMarkup::overlay(0, 5, {}), std::nullopt);
}
