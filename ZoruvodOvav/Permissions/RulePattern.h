#pragma once

#include "Formats/PathPattern.h"
#include "Permissions/ApprovalRequest.h"

#include <QHash>

// What a permission rule covers: "*", or what stands in its brackets. Made once and held against many texts.
class RulePattern {
public:
    explicit RulePattern(const QString &text) : text_(text), pieces_(text.split('*')), path_(text) { }

    const QString &text() const { return text_; }
    const PathPattern &path() const { return path_; }
    bool matches(const QString &text, PermissionRequest::Matching matching) const;
    // The same for a rule that holds back: between words, "*" may also stand for nothing.
    bool holdsBack(const QString &text, PermissionRequest::Matching matching) const;

    // Whether a command line that can't be read speaks of it: its words stand there, in their order.
    bool isMentioned(const QString &line) const;

private:
    bool matchesText(const QString &text, bool isStrict) const;
    bool matchesDomain(const QString &host) const;

    QString text_;
    QStringList pieces_; // between the "*"
    PathPattern path_;
};

using RulePatterns = QList<RulePattern>;

// Rules by the tool that each begins with: "Terminal(git status*)".
QHash<QString, RulePatterns> rulePatterns(const QStringList &rules);
