#pragma once

#include "Platform/Observed.h"
#include "Platform/Record.h"
#include "Platform/Rows.h"
#include "Shared/KeptFile.h"

#include <QTimer>
#include <QUrl>
#include <QtQml/qqmlregistration.h>

// A page that the user keeps, or a folder of them.
struct Bookmark {
    Q_GADGET
    FIELD(QString, id) // a UUID
    FIELD(QString, title)
    OPTIONAL_FIELD(QUrl, url)
    Q_PROPERTY(QString address READ address)
    Q_PROPERTY(QVariant children READ childrenOrUndefined)
public:
    QString address() const { return url.value_or(QUrl()).toString(QUrl::FullyEncoded); } // to be read: foreign letters can pass for others
    std::optional<QList<Bookmark>> children{}; // present: a folder, perhaps an empty one
    QVariant childrenOrUndefined() const;
    bool operator==(const Bookmark &) const;
};

// The bookmarks of a workspace, in the order of their bar: pages and folders of pages. Every change is saved at once.
class BookmarkShelf : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("belongs to a browser")
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT) // of Bookmark
    Q_PROPERTY(QList<Bookmark> folders READ folders NOTIFY allChanged)
    OBSERVED(QList<Bookmark>, all)

public:
    // `workspace` is its folder. Nothing is written once that is gone.
    explicit BookmarkShelf(const QString &workspace);
    ~BookmarkShelf() override { finish(); }
    void finish(); // tries a last time to save what isn't saved

    Rows<Bookmark, &Bookmark::id> *rows() { return &rows_; }
    QList<Bookmark> folders() const;
    std::optional<Bookmark> bookmark(const QUrl &url) const;
    // By its name, in any letter case.
    std::optional<Bookmark> folder(const QString &name) const;

    // A page that is kept already stays one bookmark, and moves to the folder; without one it stands on the bar.
    Bookmark add(const QString &title, const QUrl &url, const QString &folder = {});
    // The one that there is, or a new one.
    Bookmark addFolder(const QString &name);
    Q_INVOKABLE void rename(const QString &id, const QString &title);
    // A folder goes with all that is in it.
    Q_INVOKABLE void remove(const QString &id);
    // To the end, or before another item. A folder stays on the bar.
    Q_INVOKABLE void move(const QString &id, const QString &folder, const QString &before);

    // For views: undefined when there is none.
    Q_INVOKABLE QVariant bookmarkOf(const QUrl &url) const;
    Q_INVOKABLE void keep(const QString &title, const QUrl &url) { add(title, url); }
    // Takes an item that was dropped here as text; false for any other text.
    Q_INVOKABLE bool drop(const QString &text, const QString &folder, const QString &before);
    Q_INVOKABLE QString dragged(const QString &id) const; // the text that it is while it is dragged
    Q_INVOKABLE bool isFolderDragged(const QString &text) const;
    Q_INVOKABLE QList<Bookmark> inside(const QString &folder) const;
    // A folder with a name that none has yet.
    Q_INVOKABLE Bookmark makeFolder();

private:
    void change(const QList<Bookmark> &all);
    void save();

    const QString workspace_;
    KeptFile file_;
    Rows<Bookmark, &Bookmark::id> rows_;
    QTimer unsaved_; // runs while the file lacks the latest change, as on a full disk
};
