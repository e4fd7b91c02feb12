#include "Formats/CSV.h"

QList<QStringList> CSV::rows(QString text)
{
    text.replace("\r\n", "\n");
    QList<QStringList> rows;
    QStringList row;
    QString field;
    bool wasQuoted = false, isQuoted = false;
    const auto endField = [&] {
        row.append(std::exchange(field, {}));
        wasQuoted = false;
    };
    const auto endRow = [&] {
        if (row.isEmpty() && field.isEmpty() && !wasQuoted)
            return;
        endField();
        rows.append(std::exchange(row, {}));
    };
    for (qsizetype at = 0; at < text.size(); ++at) {
        const QChar letter = text[at];
        if (isQuoted && letter != '"')
            field.append(letter);
        else if (isQuoted && at + 1 < text.size() && text[at + 1] == '"')
            field.append(text[++at]);
        else if (isQuoted)
            isQuoted = false;
        else if (letter == '"' && field.isEmpty())
            isQuoted = wasQuoted = true;
        else if (letter == ',')
            endField();
        else if (letter == '\n' || letter == '\r')
            endRow();
        else
            field.append(letter);
    }
    endRow();
    return rows;
}
