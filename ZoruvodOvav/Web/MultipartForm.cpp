#include "Web/MultipartForm.h"

void MultipartForm::begin(const QString &name)
{
    body += "--" + boundary.toUtf8() + "\r\nContent-Disposition: form-data; name=\"" + name.toUtf8() + '"';
}

void MultipartForm::add(const QString &name, const QString &value)
{
    begin(name);
    body += "\r\n\r\n" + value.toUtf8() + "\r\n";
}

void MultipartForm::add(const QString &name, const QByteArray &file, const QString &fileName, const QString &type)
{
    // A quote or a line break in a file's name would end the line that it stands in.
    QString plainName = fileName;
    plainName.remove('"').remove('\r').remove('\n');
    begin(name);
    body += "; filename=\"" + plainName.toUtf8() + "\"\r\nContent-Type: " + type.toUtf8() + "\r\n\r\n" + file + "\r\n";
}
