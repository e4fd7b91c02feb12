#include "Web/MultipartForm.h"

void MultipartForm::add(const QString &name, const QString &value)
{
    body += QString("--%1\r\nContent-Disposition: form-data; name=\"").arg(boundary).toUtf8() + name.toUtf8() + "\"\r\n\r\n" +
        value.toUtf8() + "\r\n";
}

void MultipartForm::add(const QString &name, const QByteArray &file, const QString &fileName, const QString &type)
{
    // A quote or a line break in a file's name would end the line that it stands in.
    QString plainName = fileName;
    plainName.remove('"').remove('\r').remove('\n');
    body += QString("--%1\r\nContent-Disposition: form-data; name=\"").arg(boundary).toUtf8() + name.toUtf8() + "\"; filename=\"" +
        plainName.toUtf8() + "\"\r\nContent-Type: " + type.toUtf8() + "\r\n\r\n" + file + "\r\n";
}
