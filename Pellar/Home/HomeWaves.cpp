#include "Home/HomeWaves.h"

#include <QPainter>
#include <QQuickWindow>
#include <array>
#include <cmath>
#include <numbers>
#include <span>

namespace {

// Fractions of the width or the height.
struct Ribbon {
    double base; // the mean height at the left edge, from the top
    double tilt; // how much further down it is at the right edge
    double amplitude, wavelength, offset;
    double thickness;
    double start, middle, end; // how strong it is at the left edge, at `middleAt` and at the right edge
    double middleAt;

    double height(double x) const { return base + tilt * x + amplitude * std::sin(2 * std::numbers::pi * (offset + x / wavelength)); }
    double strength(double x) const
    {
        return x < middleAt ? std::lerp(start, middle, x / middleAt) : std::lerp(middle, end, (x - middleAt) / (1 - middleAt));
    }
};

constexpr Ribbon ribbons[] = {
    {0.47, 0.03, 0.055, 1.1, 0.45, 0.11, 0.6, 0.9, 0.0, 0.3},
    {0.42, 0.11, 0.045, 0.9, 0.47, 0.085, 0.85, 1.0, 0.0, 0.22},
    {0.86, -0.55, 0.04, 1.3, 0.1, 0.13, 0.0, 0.6, 1.0, 0.72},
    {0.8, -0.57, 0.035, 1.1, 0.3, 0.09, 0.0, 0.4, 0.85, 0.8},
};

// A blurred line across: how much of its colour is left at a distance from its middle.
class SoftLine {
public:
    SoftLine(double width, double blur) : reach_(width / 2 + 3 * blur), step_(reach_ / steps)
    {
        const double scale = blur * std::numbers::sqrt2;
        for (int at = 0; at <= steps; ++at)
            parts_[at] = (std::erf((at * step_ + width / 2) / scale) - std::erf((at * step_ - width / 2) / scale)) / 2;
    }

    double at(double distance) const { return parts_[std::min(int(std::abs(distance) / step_ + 0.5), steps)]; }
    double reach() const { return reach_; }

private:
    static constexpr int steps = 512;
    double reach_, step_;
    std::array<float, steps + 1> parts_; // each pixel needs one
};

struct Layer {
    SoftLine line;
    QColor colour;
    double strength;
    bool isBelowOnly; // nothing of it shows above the ribbon's line
};

QRgb over(QRgb below, QRgb colour, float opacity)
{
    const auto mix = [&](int old, int part) { return int(old + (part - old) * opacity + 0.5f); };
    return qRgba(
        mix(qRed(below), qRed(colour)), mix(qGreen(below), qGreen(colour)), mix(qBlue(below), qBlue(colour)), mix(qAlpha(below), 255));
}

// The lines are nearly level, so every column is painted by itself.
void paint(QImage &image, const Ribbon &ribbon, const Layer &layer)
{
    const double width = image.width(), height = image.height();
    const QRgb colour = layer.colour.rgb();
    auto *pixels = reinterpret_cast<QRgb *>(image.bits());
    for (int x = 0; x < image.width(); ++x) {
        const double at = (x + 0.5) / width, middle = ribbon.height(at) * height;
        const double slope = (ribbon.height(at + 1 / width) - ribbon.height(at)) * height, level = 1 / std::hypot(1, slope);
        const double strength = layer.strength * ribbon.strength(at), reach = layer.line.reach() / level;
        const int first = std::max(0, int(layer.isBelowOnly ? middle - 1 : middle - reach));
        const int last = std::min(image.height() - 1, int(middle + reach));
        for (int y = first; y <= last; ++y) {
            const double below = y + 0.5 - middle;
            const double part = layer.isBelowOnly ? std::clamp(below + 0.5, 0.0, 1.0) : 1;
            QRgb &pixel = pixels[qsizetype(y) * image.width() + x];
            pixel = over(pixel, colour, strength * part * layer.line.at(below * level));
        }
    }
}

}

void HomeWaves::draw(QPainter &painter, const QSizeF &size) const
{
    const bool isLight = theme().isLight;
    const QColor body = theme().wave.colour(), crest = isLight ? QColor(Qt::white) : theme().headline.top;
    const double scale = painter.device()->width() / size.width();
    QImage image(painter.device()->width(), painter.device()->height(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    for (const Ribbon &ribbon : ribbons) {
        const double thickness = ribbon.thickness * image.height();
        paint(image, ribbon, {{thickness, 0.28 * thickness}, body, isLight ? 0.52 : 0.3, true});
        paint(image, ribbon, {{2.5 * scale, 3 * scale}, crest, isLight ? 0.9 : 0.5, false});
        paint(image, ribbon, {{0.8 * scale, 0.3 * scale}, crest, isLight ? 0.95 : 0.6, false});
    }
    // On dark themes they add light to what is behind them: colour that covers nothing does. Without a graphics card it wouldn't be drawn.
    if (!isLight && QQuickWindow::sceneGraphBackend() != "software")
        for (int y = 0; y < image.height(); ++y)
            for (QRgb &pixel : std::span(reinterpret_cast<QRgb *>(image.scanLine(y)), image.width()))
                pixel &= 0x00ffffff;
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(QRectF({}, size), image);
}
