#pragma once

#include <QStringList>

// What a short Markdown text lists to be done: a title, sections, and items that are ticked off.
struct Checklist {
    struct Item {
        QString text;
        bool done = false;
        QString owner; // "@ada", or empty
        QStringList notes;
        bool operator==(const Item &) const = default;
    };
    struct Section {
        QString name; // empty for the items before the first section
        QList<Item> items;
        bool operator==(const Section &) const = default;
    };

    QString title;
    QList<Section> sections;
    QStringList problems; // one sentence for each thing wrong

    static Checklist read(QString text);

    QList<Item> items() const;
    qsizetype doneCount() const;
    bool operator==(const Checklist &) const = default;
};
