#include "Formats/Documents/PDFText.h"

#include "Platform/Wait.h"

#include <QBuffer>
#include <QPdfDocument>
#include <QPdfSelection>

std::optional<PDFText> PDFText::read(QIODevice &file)
{
    QPdfDocument document;
    document.load(&file);
    if (document.error() == QPdfDocument::Error::IncorrectPassword)
        return PDFText{.isLocked = true};
    if (document.status() != QPdfDocument::Status::Ready)
        return {};
    PDFText text{.title = document.metaData(QPdfDocument::MetaDataField::Title).toString()};
    for (int page = 0; page < document.pageCount(); ++page) {
        throwIfCancelled();
        text.pages.append(document.getAllText(page).text().replace("\r\n", "\n"));
    }
    return text;
}

std::optional<PDFText> PDFText::read(const QByteArray &file)
{
    QBuffer data;
    data.setData(file);
    data.open(QIODevice::ReadOnly);
    return read(data);
}
