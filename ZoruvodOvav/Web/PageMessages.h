#pragma once

#include <QDataStream>
#include <QIODevice>
#include <QVariant>
#include <optional>

// What this program and the one that draws pages tell each other: lists of values, each behind its length.
namespace PageMessages {

inline QByteArray written(const QVariantList &message)
{
    QByteArray values, bytes;
    QDataStream inner(&values, QIODevice::WriteOnly), outer(&bytes, QIODevice::WriteOnly);
    inner << message;
    outer << values;
    return bytes;
}

// Puts messages together from the pieces in which they come.
class Reader {
public:
    void add(QByteArrayView bytes) { held_.append(bytes); }

    std::optional<QVariantList> next()
    {
        QDataStream stream(held_);
        quint32 size = 0;
        stream >> size;
        if (held_.size() < qsizetype(sizeof size + size))
            return {};
        QVariantList message;
        QDataStream values(held_.mid(sizeof size, size));
        values >> message;
        held_.remove(0, sizeof size + size);
        return message;
    }

private:
    QByteArray held_;
};

}
