#pragma once

#include "Markdown/Markdown.h"
#include "Sessions/Live/LiveItem.h"

// A place in a chat where the words stand that are looked for.
struct ChatHit {
    Q_GADGET
    FIELD(int, entry)
    FIELD(int, index) // its number among the hits of the entry
    OPTIONAL_FIELD(int, block) // of a reply, the block that it stands in
public:
    bool operator==(const ChatHit &) const = default;
};

// Finds words in what was said in a chat. It keeps what it has read of an entry until that entry changes.
class ChatSearch {
public:
    using Hit = ChatHit;

    // What `hits` would read of an entry anyway.
    void read(const LiveItem &entry) { parts(entry); }
    QList<Hit> hits(const QString &words, const QList<LiveItem> &entries);

private:
    struct Part {
        std::optional<int> block;
        FoldedText text;
    };
    struct Read {
        QString text;
        QList<Part> parts;
    };
    const QList<Part> &parts(const LiveItem &entry);

    QHash<int, Read> read_; // by the entry's id
};
