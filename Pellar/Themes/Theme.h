#pragma once

#include "Platform/Record.h"

#include <QColor>

// A colour without opacity, its components from 0 to 1.
struct Shade {
    Q_GADGET
    FIELD(double, red)
    FIELD(double, green)
    FIELD(double, blue)
    Q_PROPERTY(QColor colour READ colour)
public:
    static Shade of(QRgb colour) { return {qRed(colour) / 255.0, qGreen(colour) / 255.0, qBlue(colour) / 255.0}; }
    QColor colour(double opacity = 1) const { return QColor::fromRgbF(red, green, blue, opacity); }
    Shade toward(const Shade &other, double fraction) const;
    bool operator==(const Shade &) const = default;
};

// A colour that changes from the top edge of a shape to its bottom edge, or that is full at `end` already.
struct Ramp {
    Q_GADGET
    FIELD(QColor, top)
    FIELD(QColor, bottom)
    Q_PROPERTY(double end MEMBER end)
public:
    double end = 1;
    bool operator==(const Ramp &) const = default;
};

// One of the colour themes of the program.
struct Theme {
    Q_GADGET
    FIELD(QString, name)
    FIELD(bool, isLight) // dark ink on light grounds
    FIELD(bool, hasEvenChat) // no glow behind chats
    FIELD(QColor, accent)
    FIELD(Ramp, chosen) // the fill of what is chosen
    FIELD(Ramp, headline)
    FIELD(Shade, edge) // the corners of a window's background
    FIELD(Shade, ground) // its main tone
    FIELD(Shade, glow) // its lit middle
    FIELD(Shade, panel) // panels and bars
    FIELD(Shade, rim) // the edges of panels
    FIELD(Shade, wave) // the texture of the background
    FIELD(Shade, ink) // text and symbols
    Q_PROPERTY(QColor secondary READ secondary)
    Q_PROPERTY(QColor tertiary READ tertiary)
    Q_PROPERTY(QColor accentInk READ accentInk)
    Q_PROPERTY(QColor inkOnChosen READ inkOnChosen)
    Q_PROPERTY(QList<QColor> shades READ shades)
    Q_PROPERTY(QList<QColor> top READ top)
    Q_PROPERTY(Ramp bar READ bar)
    Q_PROPERTY(Ramp bevelLine READ bevelLine)
    Q_PROPERTY(Ramp rimLine READ rimLine)
    Q_PROPERTY(Ramp deep READ deep)
    Q_PROPERTY(Ramp heading READ heading)
    Q_PROPERTY(Ramp glass READ glass)
public:
    static const QList<Theme> &all();
    static const Theme &fallback();
    // The theme for a stored name, also one from an earlier version. An unknown name gives the fallback.
    static const Theme &named(const QString &name);

    // Text and symbols that matter less. Even small words can be read in them.
    QColor secondary() const { return ink.colour(isLight ? 0.76 : 0.68); }
    QColor tertiary() const { return ink.colour(isLight ? 0.68 : 0.58); }
    // The accent, as far from the panels as words in it need.
    QColor accentInk() const;
    // Words and symbols on a strong colour: white, or the theme's darkest tone where white can hardly be read.
    Q_INVOKABLE QColor inkOn(const QColor &ground) const;
    QColor inkOnChosen() const;

    // How well words can be read on a ground, from 1 to 21. Small ones need 4.5, large ones and symbols 3.
    static double contrast(const QColor &words, const QColor &ground);

    // Black or white at an opacity, whichever the theme needs.
    QColor primary(double opacity) const;

    // Nine colours for the background of a window: three rows of three.
    QList<QColor> shades() const { return mesh(glow); }
    QList<QColor> evenShades() const { return mesh(ground); }
    QList<QColor> top() const { return shades().mid(0, 3); }
    Ramp bar() const;

    Ramp bevelLine() const; // the light that falls on an edge
    Ramp rimLine() const; // the edge itself
    Ramp deep() const;
    Ramp heading() const;
    // A panel's fill, drawn over the window's ground: it covers what lies behind.
    Ramp glass() const;

    bool operator==(const Theme &) const = default;

private:
    QList<QColor> mesh(const Shade &middle) const;
};
