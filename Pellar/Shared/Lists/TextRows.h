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
    Q_PROPERTY(QStringList texts READ texts WRITE setTexts NOTIFY textsChanged)

public:
    explicit TextRows(QObject *parent = nullptr) : Rows(parent) { }

    const QStringList &texts() const { return texts_; }
    void setTexts(const QStringList &texts)
    {
        texts_ = texts;
        QList<TextRow> rows;
        for (const QString &text : texts)
            rows.append({text});
        show(rows);
        emit textsChanged();
    }
    Q_SIGNAL void textsChanged();

private:
    QStringList texts_;
};
