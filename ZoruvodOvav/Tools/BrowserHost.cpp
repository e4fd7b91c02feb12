#include "Tools/BrowserHost.h"

#include "Platform/Text.h"

#include <QRegularExpression>

static constexpr qsizetype mostOfPage = 12000, mostElements = 220;

QString BrowserAnswer::line(const QString &text, qsizetype most)
{
    static const QRegularExpression lineEnd("[\\n\\r\\x0b\\x0c\\x{85}\\x{2028}\\x{2029}]");
    const QString line = text.split(lineEnd, Qt::SkipEmptyParts).join(' ');
    return Text::isLongerThan(line, most) ? Text::first(line, most - 1) + "…" : line;
}

static QString quoted(const QString &text, qsizetype most)
{
    return "“" + BrowserAnswer::line(text, most) + "”";
}

static QStringList listed(const QList<BrowserBookmark> &bookmarks, const QString &indent = {})
{
    QStringList lines;
    for (const BrowserBookmark &one : bookmarks) {
        if (one.inside)
            lines << indent + "- Folder " + quoted(one.title, 80) + " (" + QString::number(one.inside->size()) + "):"
                  << listed(*one.inside, indent + "  ");
        else
            lines << indent + "- " + quoted(one.title, 80) + ' ' + BrowserAnswer::line(one.url, 200);
    }
    return lines;
}

static QStringList shown(const BrowserPage &page, qint64 start)
{
    const QString body = page.text.trimmed();
    const qint64 length = Text::count(body), skipped = std::clamp<qint64>(start, 0, length);
    const QString window = Text::first(Text::withoutFirst(body, skipped), mostOfPage);
    const qint64 next = std::min<qint64>(skipped + mostOfPage, length);

    QString head = "The page in tab " + page.tab + ": " + quoted(page.title, 120) + " at " + BrowserAnswer::line(page.url, 300);
    if (page.isLoading)
        head += " (still loading: read it again for the rest)";
    if (skipped > 0)
        head += " (from character " + QString::number(skipped) + ")";
    QStringList parts{head, window.isEmpty() ? "(The page has no words.)" : window};
    if (next < length)
        parts += QString("(%1 more characters: read again with \"start\": %2 for what follows.)").arg(length - next).arg(next);
    if (page.elements.isEmpty())
        return parts;

    QStringList lines{"What can be used on it (give the number as \"element\"):"};
    for (const BrowserElement &element : page.elements.mid(0, mostElements)) {
        QString line = '[' + QString::number(element.number) + "] " + element.kind + ' ' + quoted(element.label, 90);
        if (!element.value.isEmpty())
            line += (element.kind == "link" ? " → " : " = ") + BrowserAnswer::line(element.value, 120);
        lines += line;
    }
    if (page.elements.size() > mostElements)
        lines += QString("(%1 more aren't listed: scroll, and read again.)").arg(page.elements.size() - mostElements);
    return parts << lines.join('\n');
}

QString BrowserAnswer::text(qint64 start) const
{
    QStringList parts;
    if (!note.isEmpty())
        parts += note;
    if (!tabs.isEmpty()) {
        QStringList lines{"Tabs:"};
        for (const BrowserTabInfo &tab : tabs)
            lines += "- " + tab.id + (tab.isShown ? " (shown)" : "") + ": " + quoted(tab.title, 80) + ' ' + line(tab.url, 160);
        parts += lines.join('\n');
    }
    if (bookmarks)
        parts += bookmarks->isEmpty() ? "Bookmarks: none yet." : (QStringList{"Bookmarks:"} + listed(*bookmarks)).join('\n');
    if (page)
        parts += shown(*page, start);
    return parts.join("\n\n");
}
