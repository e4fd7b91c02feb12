#include "Chat/Transcript/ChatSearch.h"

#include "Chat/Transcript/ChatReading.h"
#include "Markdown/RichDraft.h"

const QList<ChatSearch::Part> &ChatSearch::parts(const LiveItem &entry)
{
    static const QList<Part> none;
    if (entry.kind != LiveItem::Prompt && entry.kind != LiveItem::Reply)
        return none;
    Read &read = read_[entry.id];
    if (read.text == entry.text)
        return read.parts;
    read = {.text = entry.text};
    if (entry.kind == LiveItem::Prompt)
        read.parts.append({{}, RichDraft::rich(ChatReading::beginning(entry.text)).text});
    else
        for (const MarkdownBlock &block : Markdown::blocks(entry.text, Markdown::Breaks::Kept))
            for (const QString &text : block.texts())
                read.parts.append({block.id, text});
    return read.parts;
}

QList<ChatSearch::Hit> ChatSearch::hits(const QString &words, const QList<LiveItem> &entries)
{
    QList<Hit> hits;
    if (words.isEmpty())
        return hits;
    const FoldedText wanted(words);
    for (const LiveItem &entry : entries) {
        int index = 0;
        for (const Part &part : parts(entry))
            for (qsizetype left = part.text.all(wanted).size(); left > 0; --left)
                hits.append({.entry = entry.id, .index = index++, .block = part.block});
    }
    return hits;
}
