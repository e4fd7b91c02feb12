/*
 * Times one decision about 10,000 paths under 500 denying rules, beside the plain way of trying
 * 500 regular expressions on every path. The paths and patterns are shared by both and chosen so
 * that no pattern fits a path, which leaves no early way out for the plain loop. A match on either
 * side makes the run fail, and a failed run gives no figure.
 */
#include "Pairs.h"
#include "Permissions/Permissions.h"

#include <QRegularExpression>
#include <benchmark/benchmark.h>

static const QStringList paths = [] {
    QStringList paths;
    // Number 1234 gives site34, section34 and page1234.html.
    for (int number = 0; number < 10000; ++number)
        paths.append(QString("/home/ada/work/site%1/pages/section%2/page%3.html").arg(number % 40).arg(number % 200).arg(number));
    return paths;
}();

static const QStringList patterns = [] {
    QStringList patterns;
    // Five kinds of pattern for each number. Some come close: site0 to site39 exist among the
    // paths, but these lie under pages, not drafts.
    for (int number = 0; number < 100; ++number)
        patterns << QString("/home/ada/private%1/**").arg(number) << QString("/home/ada/work/site%1/drafts/**").arg(number)
                 << QString("secret%1.*").arg(number) << QString("*.key%1").arg(number)
                 << QString("/home/ada/work/*/pages/hidden%1/*").arg(number);
    return patterns;
}();

static PermissionRequest readingAll()
{
    // The list of actions is set, though empty, because the loop below appends through it.
    PermissionRequest request{.tool = "Read",
        .subject = "/home/ada/work",
        .actions = QList<PermissionRequest::Action>(),
        .matching = PermissionRequest::Matching::Path};
    for (const QString &path : paths)
        request.actions->append({path});
    return request;
}

// 10,000 paths against 500 rules.
static void decideOnManyPaths(benchmark::State &state)
{
    Permissions::Rules rules{.allow = {"Read(/home/ada/work/**)"}, .canAsk = true};
    for (const QString &pattern : patterns)
        rules.deny.append("Read(" + pattern + ")");
    // Made before the loop, as the expressions are in the other benchmark, so neither side counts
    // its preparation.
    const Permissions permissions(rules);
    const PermissionRequest request = readingAll();
    for (auto _ : state)
        if (permissions.decide(request) != PermissionDecision{PermissionDecision::Allow()})
            state.SkipWithError("not allowed");
}
BENCHMARK(decideOnManyPaths)->Unit(benchmark::kMillisecond);

// The same with the patterns as one regular expression each.
static void matchManyPathsPlainly(benchmark::State &state)
{
    QList<QRegularExpression> expressions;
    for (QString pattern : patterns) {
        if (!pattern.startsWith('/'))
            pattern.prepend("**/");
        QString text = QRegularExpression::escape(pattern);
        text.replace("\\*\\*\\/", "(?:.*/)?").replace("\\*\\*", ".*").replace("\\*", "[^/]*");
        expressions.append(QRegularExpression(QRegularExpression::anchoredPattern(text)));
    }
    for (auto _ : state)
        for (const QString &path : paths)
            for (const QRegularExpression &expression : expressions)
                if (expression.match(path).hasMatch())
                    state.SkipWithError("matches");
}
BENCHMARK(matchManyPathsPlainly)->Unit(benchmark::kMillisecond);
// A limit of 1 means no slower than the plain way.
static const Pair deciding(
    "Deciding on 10,000 paths, to a regular expression for each rule", "decideOnManyPaths", "matchManyPathsPlainly", 1);
