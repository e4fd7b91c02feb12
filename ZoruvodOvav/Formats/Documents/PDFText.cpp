#include "Formats/Documents/PDFText.h"

#include <QBuffer>
#include <QPdfDocument>
#include <QPdfSelection>

std::optional<PDFText> PDFText::read(const QByteArray &file)
{
    QBuffer data;
    data.setData(file);
    data.open(QIODevice::ReadOnly);
    QPdfDocument document;
    document.load(&data);
    if (document.status() != QPdfDocument::Status::Ready)
        return {};
    QStringList pages;
    for (int page = 0; page < document.pageCount(); ++page)
        pages.append(document.getAllText(page).text());
    return PDFText{document.metaData(QPdfDocument::MetaDataField::Title).toString(), pages.join('\n')};
}
