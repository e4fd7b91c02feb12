#pragma once

#include <QByteArray>
#include <QString>

// A finished reply. An unsuccessful status is no error: whoever asked looks at it and finds the words.
struct HTTPReply {
    qint64 status = 0; // 0 when the reply wasn't HTTP
    QByteArray body{};

    bool isSuccess() const { return status >= 200 && status <= 299; }
    QString text() const { return QString::fromUtf8(body); }
    bool operator==(const HTTPReply &) const = default;
};
