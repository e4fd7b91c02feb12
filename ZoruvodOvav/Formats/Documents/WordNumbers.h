#pragma once

#include <QMap>
#include <QSet>
#include <optional>

// The numbers in front of a Word document's paragraphs, such as "3.2" and "(a)". The paragraphs themselves only say to which list they
// belong, and at which level.
class WordNumbers {
public:
    // What the document says of its lists, and of its styles, which may have one.
    WordNumbers(const QByteArray &lists, const QByteArray &styles);

    struct Place {
        std::optional<int> list{}, level{}; // those of the style, when it has none itself
        QString style{};
    };
    // Of the next paragraph in the text; empty when it has none, or only a sign.
    QString next(Place place);

private:
    struct Level {
        QString text{}; // "%1.%2"
        QString kind = "decimal";
        QString style{}; // whose paragraphs stand at it
        int start = 1;
        bool isPlain = false; // the numbers of the levels above are written as decimals, too
    };
    struct List {
        int pattern = 0; // lists of the same go on counting, unless they begin anew
        QMap<int, int> starts{};
    };

    void readLists(const QByteArray &lists);
    void readStyles(const QByteArray &styles);
    void fill(Place &place) const;

    QMap<int, QMap<int, Level>> patterns_;
    QMap<int, List> lists_;
    QMap<QString, Place> styles_; // each with the style that it is based on
    QMap<int, QMap<int, int>> counts_; // of each pattern's levels
    QSet<int> begun_; // lists
};
