#pragma once

#include "Chat/Conversation.h"
#include "Platform/Settable.h"

#include <QPointer>

// One row of the page of all that a chat made: a creation, or two files side by side.
struct MadeRow {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QList<MadeByStep>, files)
    FIELD(MadeListing, listing) // with a creation, when there are no files
public:
    static QList<MadeRow> of(const QList<MadeListing> &listed);
    bool operator==(const MadeRow &) const = default;
};

// All that one chat made. It looks at the files when a step has ended, not while a text streams in.
class MadeInChat : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Conversation *chat READ chat WRITE setChat NOTIFY chatChanged)
    SETTABLE(MadeShelf::Value, shelf)
    SETTABLE(MadeAge::Value, age)
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT)
    OBSERVED(int, count) // of all files, also those that aren't on the shelf
    OBSERVED(bool, isRead)

public:
    explicit MadeInChat(QObject *parent = nullptr);

    Conversation *chat() const { return chat_; }
    void setChat(Conversation *chat);
    Rows<MadeRow, &MadeRow::id> *rows() { return &rows_; }

    Q_SIGNAL void chatChanged();

private:
    struct Read {
        int count = 0;
        bool hasCreations = false;
        QList<MadeRow> rows{};
    };
    void read();
    void show(const Read &read);

    QPointer<Conversation> chat_;
    QPointer<Artifacts> artifacts_; // of its workspace, once there is something that may belong to a creation
    Rows<MadeRow, &MadeRow::id> rows_;
    Errand reading_; // the latest; earlier ones are let go
};
