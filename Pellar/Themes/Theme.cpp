/*
 * Holds the list of themes and derives from each theme's few base colours those that views draw
 * with. A theme is found by name, with a fallback for unknown names. Most derived colours are
 * mixes of two shades or faded black and white, chosen by whether the theme is light; the colours
 * for words are chosen by measured contrast instead.
 */
#include "Themes/Theme.h"

#include <QHash>
#include <cmath>

// Mixes each channel on its own: 0 gives this shade, 1 the other. The fraction isn't limited, so
// callers have to stay within that range.
Shade Shade::toward(const Shade &other, double fraction) const
{
    return {red + (other.red - red) * fraction, green + (other.green - green) * fraction, blue + (other.blue - blue) * fraction};
}

static QColor white(double opacity)
{
    return QColor::fromRgbF(1, 1, 1, opacity);
}

static QColor black(double opacity)
{
    return QColor::fromRgbF(0, 0, 0, opacity);
}

// clang-format off
static Theme theme(const char *name, bool isLight, bool hasEvenChat, QRgb accent, Ramp chosen, Ramp headline,
    QRgb edge, QRgb ground, QRgb glow, QRgb panel, QRgb rim, QRgb wave, QRgb ink)
{
    return {name, isLight, hasEvenChat, QColor(accent), chosen, headline,
        Shade::of(edge), Shade::of(ground), Shade::of(glow), Shade::of(panel), Shade::of(rim), Shade::of(wave), Shade::of(ink)};
}

const QList<Theme> &Theme::all()
{
    // Built once and never changed, so references to its themes stay valid. The order matters:
    // fallback() picks its theme by position.
    static const QList<Theme> all{
        theme("Midnight", false, false, 0x2F8CFF, {0x1F84FF, 0x0F6DEB}, {0x35C6FF, 0x1583FB},
            0x060B15, 0x0D1726, 0x14264A, 0x131F35, 0x4A6088, 0x2B8CF0, 0xF3F6FB),
        theme("Amethyst", false, false, 0x9D70F2, {0x9666F0, 0x8152DA}, {0xCB90FF, 0x9E5CEE},
            0x100F20, 0x19182E, 0x2C2454, 0x272643, 0x5E5C86, 0x7A4FD0, 0xF5F2FC),
        theme("Burgundy", false, false, 0xE2586F, {0x9A3344, 0x7C1E32}, {0xF26A80, 0xD6455D},
            0x0F0405, 0x1A080A, 0x2E0C14, 0x2A1316, 0x6A4143, 0xA8324A, 0xFBF0E4),
        theme("Forest", false, false, 0x5FC877, {0x52A560, 0x3D864E}, {0xA8F68E, 0x5FD672},
            0x070F0D, 0x0E1A16, 0x18342A, 0x12201E, 0x44604F, 0x3E9A62, 0xF5F3E4),
        theme("Sky", true, true, 0x1171FE, {0x2A80FF, 0x0E69F2}, {0x2E86FF, 0x0060F5},
            0xF3F4F8, 0xF9FAFC, 0xEDE8FC, 0xE2E8FC, 0xC2C9E8, 0xB4CEFC, 0x0A123C),
        theme("Mint", true, true, 0x037E51, {0x079261, 0x02784C}, {0x06A06B, 0x02784C},
            0xE4EEF5, 0xEDF4FA, 0xDDF6EE, 0xF1FBFB, 0xC3D6DE, 0x8FE0CF, 0x08161C),
        theme("Sage", true, false, 0xB85028, {0xC9663C, 0xB34D28}, {0xC75C32, 0xA5411D},
            0xE2EAD8, 0xE9EEE0, 0xF1F1E4, 0xEFEADD, 0xC9CFB9, 0xD9D2BC, 0x0C2912),
        theme("Blush", true, true, 0xEE4F45, {0xFF8B74, 0xFB6659}, {0xFF6E5C, 0xF03C38},
            0xFBE9EB, 0xFDF1F3, 0xFDE0E2, 0xFCE7E7, 0xF0CACB, 0xFBC4C6, 0x28061A),
    };
    return all;
}
// clang-format on

const Theme &Theme::fallback()
{
    // Counted from 0, so a theme put in front of Sky needs a new number here.
    return all()[4]; // Sky
}

const Theme &Theme::named(const QString &name)
{
    static const QHash<QString, QString> former{
        {"Teal", "Forest"},
        {"Aurora", "Forest"},
        {"Violet", "Amethyst"},
        {"Indigo", "Midnight"},
        {"Amber", "Burgundy"},
        {"Ember", "Burgundy"},
        {"Sienna", "Burgundy"},
        {"Mono", "Midnight"},
        {"Slate", "Sky"},
        {"Linen", "Sky"},
        {"Marigold", "Sage"},
        {"Rose", "Blush"},
    };
    // A listed name is exchanged before the search, "Rose" for "Blush". A new theme must therefore
    // not take a name from the left column, as it would never be found.
    const QString current = former.value(name, name);
    for (const Theme &theme : all())
        if (theme.name == current)
            return theme;
    return fallback();
}

// The contrast ratio of the web's accessibility guidelines, from 1 for equal colours to 1.05 /
// 0.05 = 21 for black and white. The order of the two doesn't matter, and opacity is not looked
// at.
double Theme::contrast(const QColor &words, const QColor &ground)
{
    const auto light = [](const QColor &colour) {
        const auto part = [](double value) { return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4); };
        return 0.2126 * part(colour.redF()) + 0.7152 * part(colour.greenF()) + 0.0722 * part(colour.blueF()) + 0.05;
    };
    const double first = light(words), second = light(ground);
    return std::max(first, second) / std::min(first, second);
}

QColor Theme::accentInk() const
{
    // In Midnight, the panel (19, 31, 53) goes 8% toward white, to about (38, 49, 69).
    const QColor box = panel.toward(isLight ? Shade{0, 0, 0} : Shade{1, 1, 1}, 0.08).colour(); // what lies on a panel
    const Shade pure = Shade::of(accent.rgb());
    double share = 0;
    // Moves the accent toward the ink in steps of 4% and stops at the first mix that reaches 4.5,
    // so an accent that is readable already stays as it is. If none does, the loop ends at about
    // the ink itself.
    while (share < 1 && contrast(pure.toward(ink, share).colour(), box) < 4.5)
        share += 0.04;
    return pure.toward(ink, share).colour();
}

QColor Theme::inkOn(const QColor &ground) const
{
    // White is taken from a ratio of 4 on, even where the dark colour would stand out more. The
    // other choice is the theme's dark end: the ink in light themes, the edge in dark ones.
    return contrast(Qt::white, ground) >= 4 ? QColor(Qt::white) : (isLight ? ink : edge).colour();
}

QColor Theme::inkOnChosen() const
{
    // One ink has to serve the whole ramp, so its middle is measured. In Blush that is about (253,
    // 121, 103), where white reaches only about 2.6, so the dark ink is used.
    return inkOn(Shade::of(chosen.top.rgb()).toward(Shade::of(chosen.bottom.rgb()), 0.5).colour());
}

QColor Theme::primary(double opacity) const
{
    return isLight ? black(opacity) : white(opacity);
}

QList<QColor> Theme::mesh(const Shade &middle) const
{
    const QColor corner = edge.colour(), side = ground.toward(edge, 0.35).colour();
    // Three rows of three. All four corners are the plain edge colour, so the given shade shows in
    // the centre and, at 45%, below it.
    return {corner, ground.colour(), corner, side, middle.colour(), side, corner, ground.toward(middle, 0.45).colour(), corner};
}

Ramp Theme::bar() const
{
    return {panel.colour(), panel.toward(ground, 0.35).colour()};
}

Ramp Theme::bevelLine() const
{
    return isLight ? Ramp{white(0.85), white(0.30)} : Ramp{white(0.13), white(0.02)};
}

Ramp Theme::rimLine() const
{
    const Shade line = rim.toward(ink, 0.18);
    // Light themes darken the rim with some ink to make the line show; dark ones use the rim
    // itself and let it fade.
    return isLight ? Ramp{line.colour(), line.colour(0.85)} : Ramp{rim.colour(0.95), rim.colour(0.45)};
}

Ramp Theme::deep() const
{
    return isLight ? Ramp{rim.colour(0.62), rim.colour(0.36)} : Ramp{black(0.36), black(0.20)};
}

Ramp Theme::heading() const
{
    return isLight ? chosen : Ramp{black(0.55), black(0.38)};
}

Ramp Theme::glass() const
{
    const Shade fill = ground.toward(panel, isLight ? 0.86 : 0.80);
    // In Midnight, 80% of the way from ground to panel is about (18, 29, 50), and the top is 4%
    // nearer to white, about (27, 38, 58).
    return {fill.toward({1, 1, 1}, isLight ? 0.16 : 0.04).colour(), fill.colour(), 0.5};
}
