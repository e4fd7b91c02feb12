#pragma once

#include <QStringList>
#include <optional>

// The settings at the top of a knowledge document, kept as their own lines: what isn't set stays as somebody wrote it.
struct FrontmatterBlock {
    struct Entry {
        QString key;
        QStringList lines; // the one with the key, and all up to the next
        bool operator==(const Entry &) const = default;
    };
    QList<Entry> entries;

    // Nothing when the text doesn't begin with a block. What stands between two lines "---" and sets nothing is text.
    struct Document;
    static std::optional<Document> split(QString text);

    // With its "---" lines.
    QString text() const;

    // Values, unquoted and without their comments; empty where there are none.
    QString text(const QString &key) const;
    QString text(const QString &key, const QString &part) const; // of a map
    QStringList list(const QString &key) const;
    QStringList sources() const;

    // In its old place, or at the end. No lines: the setting goes.
    void set(const QString &key, const QStringList &lines);

    // A value as it can stand behind its key, or in a list or a map on one line. Other readers of YAML take it for the same text.
    static QString quoted(QString value);

    bool operator==(const FrontmatterBlock &) const = default;

private:
    QStringList lines(const QString &key) const;
};

struct FrontmatterBlock::Document {
    FrontmatterBlock block;
    QString body;
};
