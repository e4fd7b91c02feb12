#pragma once

#include "Markdown/StyledText.h"
#include "Platform/FoldedText.h"

#include <optional>
#include <variant>

struct MarkdownTable {
    QList<Qt::Alignment> columns{};
    QList<QList<StyledText>> rows{}; // the header row first; each has a cell for every column

    // Shares out the room among the columns. One that would be wider than `least` isn't made narrower than that.
    static QList<double> widths(const QList<double> &natural, double room, double least);
    bool operator==(const MarkdownTable &) const = default;
};

// One block of a Markdown text.
struct MarkdownBlock {
    struct Paragraph {
        bool operator==(const Paragraph &) const = default;
    };
    struct Heading {
        int level = 1;
        bool operator==(const Heading &) const = default;
    };
    struct ListItem {
        QString marker{}; // empty for all but the first block of an item
        bool operator==(const ListItem &) const = default;
    };
    struct Quote {
        bool operator==(const Quote &) const = default;
    };
    struct Code {
        QString language{}; // may be empty
        bool operator==(const Code &) const = default;
    };
    struct Picture {
        QString source{};
        bool operator==(const Picture &) const = default;
    };
    struct Rule {
        bool operator==(const Rule &) const = default;
    };
    using Kind = std::variant<Paragraph, Heading, ListItem, Quote, Code, MarkdownTable, Picture, Rule>;

    int id = 0; // its place in the text
    Kind kind{};
    int depth = 0; // how many lists it stands in
    StyledText text{}; // for a picture, the words that stand for it

    template <class Type>
    const Type *as() const
    {
        return std::get_if<Type>(&kind);
    }

    // How far the bold sentence reaches that opens a reply, or the bold words and colon that open a paragraph; 0 without them.
    qsizetype lead() const;
    qsizetype label() const;
    // A short paragraph, all of it bold, that stands like a heading.
    bool isTitleLine() const;
    // What a reader sees in it, each text searched by itself.
    QStringList texts() const;
    int count(const QString &words) const;
    // The names of web sites that are given as sources: links that stand in parentheses.
    QList<TextRange> sources() const;

    bool operator==(const MarkdownBlock &) const = default;
};

namespace Markdown {

// A single line break is a space, as in a document that was wrapped by hand, or stays one: in a letter's address, say.
enum class Breaks { Spaces, Kept };
QList<MarkdownBlock> blocks(const QString &text, Breaks breaks = Breaks::Spaces);

// A text of which only the marks within lines are read. All else, line breaks too, stands as it was written.
StyledText inlined(const QString &text);

// One line as plain text, without what marks it as Markdown.
QString plain(const QString &line);

// All of a text as it is read out.
QString spoken(const QString &text);

// The level of the most prominent heading.
std::optional<int> topHeading(const QList<MarkdownBlock> &blocks);

// Whether a rule stands there that only sets off the heading after it.
bool partsWithRule(const QList<MarkdownBlock> &blocks, qsizetype at);

}

// A text that may grow. What has been added is read, and as much of the rest as it may change.
class GrowingMarkdown {
public:
    const QList<MarkdownBlock> &read(const QString &text, Markdown::Breaks breaks = Markdown::Breaks::Spaces);
    // How many of the blocks are those of the text before.
    qsizetype unchanged() const { return unchanged_; }

private:
    QString text_;
    Markdown::Breaks breaks_ = Markdown::Breaks::Spaces;
    QList<MarkdownBlock> blocks_;
    qsizetype unchanged_ = 0;
    struct Settled {
        qsizetype length = 0;
        qsizetype blocks = 0;
    } settled_; // of the text, what no more words can change
};
