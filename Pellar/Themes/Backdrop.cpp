#include "Themes/Backdrop.h"

#include "Platform/Json.h"

#include <QMetaEnum>

static const QMetaEnum textures = QMetaEnum::fromType<BackdropTexture::Texture>();

static QString storedName(BackdropTexture::Texture texture)
{
    return QString(textures.valueToKey(int(texture))).toLower();
}

Backdrop Backdrop::read(const QByteArray &json)
{
    Backdrop backdrop;
    const Json object = JsonText::read(json).value_or(Json());
    const QString texture = JsonObject::text(object, "texture").value_or(QString());
    for (int at = 0; at < textures.keyCount(); ++at)
        if (storedName(BackdropTexture::Texture(textures.value(at))) == texture)
            backdrop.texture = BackdropTexture::Texture(textures.value(at));
    backdrop.strength = std::clamp(JsonObject::number(object, "strength").value_or(backdrop.strength), 0.0, 1.0);
    backdrop.tint = JsonObject::text(object, "tint").value_or(backdrop.tint);
    backdrop.isBehindChats = JsonObject::boolean(object, "isBehindChats").value_or(backdrop.isBehindChats);
    return backdrop;
}

QByteArray Backdrop::json() const
{
    return JsonText::compact({{"texture", storedName(texture)}, {"strength", strength}, {"tint", tint}, {"isBehindChats", isBehindChats}});
}

const QList<BackdropTint> &BackdropTint::all()
{
    static const QList<BackdropTint> all{
        {"Blue", Shade::of(0x3B8BFF)},
        {"Violet", Shade::of(0x9A6CF0)},
        {"Rose", Shade::of(0xE0607E)},
        {"Coral", Shade::of(0xF0705A)},
        {"Amber", Shade::of(0xE0A33A)},
        {"Green", Shade::of(0x4CB272)},
        {"Teal", Shade::of(0x2FB3B0)},
        {"Grey", Shade::of(0x8D97A8)},
    };
    return all;
}

std::optional<BackdropTint> BackdropTint::named(const QString &name)
{
    for (const BackdropTint &tint : all())
        if (tint.name == name)
            return tint;
    return {};
}
