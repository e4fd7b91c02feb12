#include "Formats/Documents/DocumentText.h"

const QMap<QString, QString> &DocumentText::kinds()
{
    static const QMap<QString, QString> kinds{{"pdf", "PDF"}, {"docx", "Word document"}, {"doc", "Word document"}, {"rtf", "RTF document"},
        {"rtfd", "RTF document"}, {"odt", "OpenDocument text"}, {"xlsx", "Excel workbook"}, {"pptx", "PowerPoint presentation"},
        {"pages", "Pages document"}, {"numbers", "Numbers spreadsheet"}, {"key", "Keynote presentation"}};
    return kinds;
}
