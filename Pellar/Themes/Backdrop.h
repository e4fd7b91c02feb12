#pragma once

#include "Themes/Theme.h"

#include <QtQml/qqmlregistration.h>

namespace BackdropTexture {
Q_NAMESPACE
QML_ELEMENT

enum Texture { None, Mist, Paper, Washes, Contours };
Q_ENUM_NS(Texture)

}

// The still texture behind the content of a workspace's windows.
struct Backdrop {
    Q_GADGET
    Q_PROPERTY(BackdropTexture::Texture texture MEMBER texture)
    Q_PROPERTY(double strength MEMBER strength)
    Q_PROPERTY(QString tint MEMBER tint)
    Q_PROPERTY(bool isBehindChats MEMBER isBehindChats)
public:
    BackdropTexture::Texture texture = BackdropTexture::Paper;
    double strength = 0.15; // 0 to 1
    QString tint = "Grey"; // the name of a BackdropTint; any other text means the theme's own colour
    bool isBehindChats = false;

    // What can't be read is as it is by default.
    static Backdrop read(const QByteArray &json);
    QByteArray json() const;

    bool operator==(const Backdrop &) const = default;
};

struct BackdropTint {
    Q_GADGET
    FIELD(QString, name)
    FIELD(Shade, shade)
    Q_PROPERTY(QColor colour READ colour)
public:
    static const QList<BackdropTint> &all();
    static std::optional<BackdropTint> named(const QString &name);
    QColor colour() const { return shade.colour(); }
    bool operator==(const BackdropTint &) const = default;
};
