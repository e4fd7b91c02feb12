#pragma once

#include "Markdown/Finding.h"
#include "Markdown/Markdown.h"
#include "Platform/Rows.h"
#include "Themes/Drawing.h"

#include <QQmlParserStatus>

namespace ReplyPart {
Q_NAMESPACE
QML_ELEMENT

enum Kind { Words, Lead, Item, Quote, Rule, Code, Table, Picture };
Q_ENUM_NS(Kind)

}

// The cells of a table, ready to be drawn.
struct ReplyTable {
    Q_GADGET
    Q_PROPERTY(QString words READ words)
public:
    QList<Qt::Alignment> columns{};
    QList<QList<DrawnText>> rows{}; // the header row first
    QList<double> natural{}; // how wide each column would like to be

    QString words() const; // of a row in one line each
    bool operator==(const ReplyTable &) const = default;
};

// One block of a reply, ready to be drawn.
struct ReplyBlock {
    Q_GADGET
    FIELD(int, id)
    FIELD(ReplyPart::Kind, kind)
    FIELD(int, above) // the room above it
    FIELD(int, indent)
    FIELD(DrawnText, text)
    FIELD(int, size)
    FIELD(int, weight)
    FIELD(QColor, color)
    FIELD(QString, mark) // an item's marker, a code's language, a picture's source
    FIELD(ReplyTable, table)
public:
    bool operator==(const ReplyBlock &) const = default;
};

// A Markdown text as the blocks that a view draws one below the other.
class Reply : public QObject, public QQmlParserStatus {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    QML_ELEMENT
    // Or a value that has a `text`. One that grows comes as that: what passes through a script's hands is copied each time.
    DRAWN(QVariant, text)
    DRAWN(bool, keepsBreaks, false) // between single lines, see Markdown::Breaks
    DRAWN(QString, finding) // what is looked for
    DRAWN(int, active, -1) // the hit that the search has come to, counted from the reply's start
    DRAWN(Theme, theme)
    Q_PROPERTY(QAbstractItemModel *blocks READ blocks CONSTANT)

public:
    using QObject::QObject;

    Rows<ReplyBlock, &ReplyBlock::id> *blocks() { return &blocks_; }
    // The row of the heading that a link names as its part of the page: "How it works" is "how-it-works". -1 without it.
    Q_INVOKABLE int rowOf(const QString &part) const { return headings_.value(part.toLower(), -1); }

private:
    void classBegin() override { isComplete_ = false; }
    void componentComplete() override;
    void redraw();

    bool isComplete_ = true;
    GrowingMarkdown markdown_;
    struct Look {
        std::optional<int> top{}; // heading
        Theme theme{};
        Finding found{};
        bool operator==(const Look &) const = default;
    } look_; // of what is drawn
    QHash<QString, int> headings_; // rows, by the names that links have for them
    Rows<ReplyBlock, &ReplyBlock::id> blocks_;
};
