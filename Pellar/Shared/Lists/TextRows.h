#pragma once

#include "Platform/Record.h"
#include "Platform/Rows.h"

#include <QtQml/qqmlregistration.h>

struct TextRow {
    Q_GADGET
    FIELD(QString, text)
public:
    bool operator==(const TextRow &) const = default;
};

// A list of texts, of which its view hears only what differs:    ListView { model: TextRows { texts: desk.folders } }
class TextRows : public Rows<TextRow, &TextRow::text> {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QStringList texts WRITE setTexts)

public:
    explicit TextRows(QObject *parent = nullptr) : Rows(parent) { }

    void setTexts(const QStringList &texts)
    {
        QList<TextRow> rows;
        for (const QString &text : texts)
            rows.append({text});
        show(rows);
    }
};
