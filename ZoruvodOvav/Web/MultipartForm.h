#pragma once

#include <QByteArray>
#include <QString>
#include <QUuid>

// The body of a "multipart/form-data" request, built part by part.
class MultipartForm {
public:
    void add(const QString &name, const QString &value);
    void add(const QString &name, const QByteArray &file, const QString &fileName, const QString &type);

    // The form so far, with its closing line.
    QByteArray data() const { return body + "--" + boundary.toUtf8() + "--\r\n"; }
    // What the request says in its "Content-Type".
    QString contentType() const { return "multipart/form-data; boundary=" + boundary; }

    QString boundary = "harness-" + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    QByteArray body;

private:
    void begin(const QString &name);
};
