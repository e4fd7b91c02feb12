#include "Formats/Diff.h"

#include "Platform/Text.h"

#include <QStringList>
#include <algorithm>
#include <vector>

namespace {

struct Line {
    char kind; // ' ' in both texts, '-' in the old one only, '+' in the new one only
    qsizetype number;
    QString text;
};

// How many lines two middles have in common at most, from each pair of places to their ends.
class CommonLengths {
public:
    CommonLengths(const QStringList &before, const QStringList &after) : width_(after.size() + 1), lengths_((before.size() + 1) * width_)
    {
        for (qsizetype o = before.size() - 1; o >= 0; --o)
            for (qsizetype n = after.size() - 1; n >= 0; --n)
                lengths_[o * width_ + n] = before[o] == after[n] ? at(o + 1, n + 1) + 1 : std::max(at(o + 1, n), at(o, n + 1));
    }
    int at(qsizetype o, qsizetype n) const { return lengths_[o * width_ + n]; }

private:
    qsizetype width_;
    std::vector<int> lengths_;
};

}

// A line of a Windows file keeps its carriage return: another line end is another line.
static QStringList linesOf(const QString &text)
{
    QStringList lines = text.split('\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

static QList<Line> compareMiddles(const QStringList &before, const QStringList &after, qsizetype head)
{
    QList<Line> lines;
    qsizetype o = 0, n = 0;
    const auto remove = [&] {
        lines.append({'-', head + o + 1, before[o]});
        ++o;
    };
    const auto add = [&](char kind = '+') {
        lines.append({kind, head + n + 1, after[n]});
        ++n;
    };
    if (before.size() * after.size() <= 4'000'000) { // a larger table would take too long; all lines count as changed then
        const CommonLengths common(before, after);
        while (o < before.size() && n < after.size()) {
            if (before[o] == after[n]) {
                add(' ');
                ++o;
            } else if (common.at(o, n + 1) >= common.at(o + 1, n)) {
                add();
            } else {
                remove();
            }
        }
    }
    while (o < before.size())
        remove();
    while (n < after.size())
        add();
    return lines;
}

static QList<Line> compare(const QString &before, const QString &after)
{
    const QStringList old = linesOf(before), now = linesOf(after);
    const qsizetype shorter = std::min(old.size(), now.size());
    qsizetype head = 0, tail = 0;
    while (head < shorter && old[head] == now[head])
        ++head;
    while (tail < shorter - head && old[old.size() - 1 - tail] == now[now.size() - 1 - tail])
        ++tail;

    QList<Line> lines;
    for (qsizetype at = 0; at < head; ++at)
        lines.append({' ', at + 1, now[at]});
    lines += compareMiddles(old.mid(head, old.size() - tail - head), now.mid(head, now.size() - tail - head), head);
    for (qsizetype at = now.size() - tail; at < now.size(); ++at)
        lines.append({' ', at + 1, now[at]});
    return lines;
}

static QString shownLine(const Line &line)
{
    const QString text = line.text.endsWith('\r') ? line.text.chopped(1) : line.text;
    return line.kind + QString::number(line.number).rightJustified(5) + ' ' + text;
}

QString Diff::text(const QString &before, const QString &after, qsizetype context, qsizetype limit)
{
    const QList<Line> lines = compare(before, after);
    QStringList shown;
    qsizetype next = 0; // the first line that isn't shown yet
    for (qsizetype change = 0; change < lines.size(); ++change) {
        if (lines[change].kind == ' ')
            continue;
        const qsizetype first = std::max(change - context, next);
        if (first > next && next > 0)
            shown.append("…");
        for (next = first; next < std::min(change + context + 1, lines.size()); ++next)
            shown.append(shownLine(lines[next]));
    }
    if (const qsizetype left = shown.size() - limit; left > 0)
        shown = shown.mid(0, limit) << "… " + Text::counted(left, "more line");
    return shown.join('\n');
}

Diff::Counts Diff::counts(const QString &before, const QString &after)
{
    const QList<Line> lines = compare(before, after);
    return {.added = std::ranges::count(lines, '+', &Line::kind), .removed = std::ranges::count(lines, '-', &Line::kind)};
}
