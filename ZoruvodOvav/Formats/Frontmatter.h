#pragma once

#include <QMap>
#include <QStringList>
#include <mutex>
#include <optional>
#include <variant>

// The settings that stand between two "---" lines at the top of a Markdown record, and the text below them.
struct Frontmatter {
    using Map = QMap<QString, QString>;
    using Value = std::variant<QString, QStringList, Map>;

    QMap<QString, Value> fields;
    QString body;

    // Nothing when the text doesn't begin with such a block.
    static std::optional<Frontmatter> read(const QString &text);

    // A setting as one text: a list joined with spaces; empty for a map or when there is no such setting.
    QString text(const QString &key) const;

    // A setting as a list of lowercase names, however it was written: "a, b", "[a, b]", "a b" or a list of lines.
    // Nothing for a map or when there is no such setting.
    std::optional<QStringList> names(const QString &key) const;

    // A text as one line, whatever line breaks and other control characters it holds.
    static QString oneLine(const QString &text);

    // What writes a value as one line, so that no part of it is read as another setting. It stands in quotes only where this reader
    // or another one of YAML would otherwise take it for something else.
    static QStringList line(const QString &key, const QString &value);
    static QString written(const QString &value);
    static QString quoted(const QString &value);

    // These change a record file in place, in one write, and leave its other lines as they are. They fail when the file has no such block.
    struct Change {
        Change(const QString &key, const std::optional<QStringList> &lines) : key(key), lines(lines) { }
        Change(const QString &key, const std::optional<QString> &value) :
            key(key), lines(value ? std::optional(line(key, *value)) : std::nullopt)
        {
        }

        QString key;
        std::optional<QStringList> lines; // absent: the setting stays as it is; none: it goes
    };
    static void change(const QList<Change> &changes, const std::optional<QString> &body, const QString &file);
    static void set(const QString &key, const QStringList &lines, const QString &file);
    static void setBody(const QString &body, const QString &file);

    // Held while a record file is changed. Who first reads what the change depends on holds it from there on.
    static std::recursive_mutex changing;

    bool operator==(const Frontmatter &) const = default;
};
