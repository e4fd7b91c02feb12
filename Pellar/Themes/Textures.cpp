/*
 * Computes grey textures from random numbers with fixed seeds, so each run gives the same
 * pictures. Plain noise becomes the grain, sums of smooth waves become the cloud and the base of
 * the paper, and fibres are painted over the latter. Fields wrap around at their edges, which is
 * what makes the pictures join without a seam.
 */
#include "Themes/Textures.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>
#include <random>

// A field of numbers that goes on at its left edge where its right edge ends, and so from top to bottom.
struct Field {
    // Must be a power of two, as at() wraps by masking: with side 256, x = -1 gives 255 and x =
    // 256 gives 0. It also has to stay in front of values, whose size is worked out from it.
    int side;
    std::vector<float> values = std::vector<float>(side * side);

    float &at(int x, int y) { return values[(y & (side - 1)) * side + (x & (side - 1))]; }

    // Grey with the mean 0.5 and this deviation.
    QImage grey(float deviation) const
    {
        double sum = 0, squares = 0;
        for (const float value : values) {
            sum += value;
            squares += value * value;
        }
        // The values must not all be equal, as the spread is a divisor. With deviation 0.22, a
        // value one spread above the mean becomes 255 * 0.72, rounded to 184.
        const double mean = sum / values.size(), spread = std::sqrt(squares / values.size() - mean * mean);
        QImage image(side, side, QImage::Format_Grayscale8);
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                image.scanLine(y)[x] =
                    std::clamp<int>(std::lround(255 * (0.5 + (values[y * side + x] - mean) / spread * deviation)), 0, 255);
        return image;
    }
};

static Field noise(int side, int seed)
{
    std::mt19937 chance(seed);
    Field field{side};
    for (float &value : field.values)
        value = chance() / float(std::mt19937::max());
    return field;
}

// Waves of many sizes, each half as strong as the one twice its size. Every point of a wave's grid is a slope in a direction of
// its own, or the grid would show.
static Field clouds(int side, int largest, int seed)
{
    Field sum{side};
    float strength = 1;
    // From 256 this makes eight waves, down to 2, with strengths from 1 to 1/128. The side and the
    // largest wave must be powers of two, the wave no larger than the side, or the small grid
    // below can't wrap.
    for (int wave = largest; wave >= 2; wave /= 2, strength /= 2) {
        // Adding the wave to the seed gives each size directions of its own.
        Field directions = noise(side / wave, seed + wave);
        for (int y = 0; y < side; ++y) {
            for (int x = 0; x < side; ++x) {
                const int left = x / wave, top = y / wave;
                // How far the point lies within its cell, from 0 to just under 1: for wave 16 and
                // x = 37, left is 2 and across is 5/16.
                const float across = float(x % wave) / wave, down = float(y % wave) / wave;
                const auto slope = [&](int right, int below) {
                    // In the last cell, left + right is one past the grid and wraps to 0, so the
                    // right edge leans on the same directions as the left.
                    const float angle = directions.at(left + right, top + below) * 2 * float(M_PI);
                    return std::cos(angle) * (across - right) + std::sin(angle) * (down - below);
                };
                // Goes from 0 to 1 with 0.5 in the middle and is level at both ends, so
                // neighbouring cells meet without a crease.
                const auto ease = [](float part) { return part * part * part * (part * (part * 6 - 15) + 10); };
                const float upper = std::lerp(slope(0, 0), slope(1, 0), ease(across)),
                            lower = std::lerp(slope(0, 1), slope(1, 1), ease(across));
                sum.at(x, y) += strength * std::lerp(upper, lower, ease(down));
            }
        }
    }
    return sum;
}

const QImage &Textures::grain()
{
    static const QImage image = noise(256, 1).grey(0.22);
    return image;
}

const QImage &Textures::cloud()
{
    static const QImage image = clouds(1024, 256, 2).grey(0.16);
    return image;
}

// Short bent fibres, some lighter and some darker than the sheet.
const QImage &Textures::paper()
{
    static const QImage image = [] {
        constexpr int side = 512;
        QImage sheet = clouds(side, 16, 3).grey(0.06).convertToFormat(QImage::Format_RGB32);
        // All fibres draw from this one sequence, so one more or one fewer number taken in the
        // loop changes every fibre after it.
        std::mt19937 chance(4);
        const auto between = [&](qreal low, qreal high) { return low + (high - low) * chance() / std::mt19937::max(); };
        QPainter painter(&sheet);
        painter.setRenderHint(QPainter::Antialiasing);
        for (int fibre = 0; fibre < 5200; ++fibre) {
            const QPointF from(between(0, side), between(0, side));
            const qreal angle = between(0, 2 * M_PI), length = between(5, 26);
            // across is as long as along and at a right angle to it. A fibre of length 20 has its
            // control point up to 5 to the side, which bends the curve itself by up to 2.5.
            const QPointF along(std::cos(angle) * length, std::sin(angle) * length), across(-along.y(), along.x());
            QPainterPath path(from);
            path.quadTo(from + along / 2 + across * between(-0.25, 0.25), from + along);
            const int grey = fibre % 2 ? 255 : 0;
            painter.setPen(QPen(QColor(grey, grey, grey, int(between(10, 46))), between(0.5, 1.3)));
            // A fibre that crosses an edge is painted again on the opposite side: one from x = 510
            // to 520 also shows from -2 to 8. The margin of 2 leaves room for the pen's width.
            for (const int x : {-side, 0, side})
                for (const int y : {-side, 0, side})
                    if (path.boundingRect().translated(x, y).intersects(QRectF(-2, -2, side + 4, side + 4)))
                        painter.drawPath(path.translated(x, y));
        }
        painter.end();
        return sheet.convertToFormat(QImage::Format_Grayscale8);
    }();
    return image;
}
