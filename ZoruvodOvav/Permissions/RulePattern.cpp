#include "Permissions/RulePattern.h"

#include "Platform/Text.h"
#include "Web/WebAddress.h"

bool RulePattern::matches(const QString &text, PermissionRequest::Matching matching) const
{
    switch (matching) {
    case PermissionRequest::Matching::Path:
        return path_.matches(text);
    case PermissionRequest::Matching::Domain:
        return matchesDomain(text);
    case PermissionRequest::Matching::Command:
    case PermissionRequest::Matching::Name:
        break;
    }
    return matchesText(text);
}

bool RulePattern::matchesText(const QString &text) const
{
    // "git *" covers the bare "git" too.
    if (text_.endsWith(" *") && QStringView(text_).chopped(2) == text)
        return true;
    if (pieces_.size() == 1)
        return text == text_;
    if (!text.startsWith(pieces_.first()))
        return false;
    qsizetype at = pieces_.first().size();
    for (const QString &piece : pieces_.mid(1, pieces_.size() - 2)) {
        at = text.indexOf(piece, at);
        if (at < 0)
            return false;
        at += piece.size();
    }
    return QStringView(text).mid(at).endsWith(pieces_.last());
}

bool RulePattern::matchesDomain(const QString &host) const
{
    const QString wanted = (text_.startsWith("domain:") ? text_.mid(7) : text_).toLower(), there = host.toLower();
    if (wanted == "*")
        return true;
    return wanted.startsWith("*.") ? there.endsWith(QStringView(wanted).mid(1)) : WebAddress::sameSite(there, wanted);
}

static bool isInWord(QChar value)
{
    return value.isLetterOrNumber() || value == '_';
}

bool RulePattern::isMentioned(const QString &line) const
{
    QStringList words;
    for (const QString &piece : pieces_)
        words.append(Text::trimmedOfSpaces(piece));
    const QString first = words.takeFirst();
    if (first.isEmpty())
        return true;
    for (qsizetype at = line.indexOf(first); at >= 0; at = line.indexOf(first, at + 1)) {
        qsizetype end = at + first.size();
        if ((at > 0 && isInWord(line[at - 1])) || (end < line.size() && isInWord(line[end])))
            continue;
        const bool hasAll = std::ranges::all_of(words, [&](const QString &word) {
            const qsizetype found = line.indexOf(word, end);
            end = found + word.size();
            return found >= 0;
        });
        if (hasAll)
            return true;
    }
    return false;
}

QHash<QString, RulePatterns> rulePatterns(const QStringList &rules)
{
    QHash<QString, RulePatterns> patterns;
    for (const QString &rule : rules) {
        const qsizetype bracket = rule.indexOf('(');
        if (bracket < 0)
            patterns[rule].append(RulePattern("*"));
        else if (rule.endsWith(')'))
            patterns[rule.left(bracket)].append(RulePattern(rule.mid(bracket + 1).chopped(1)));
    }
    return patterns;
}
