#include "Formats/PathPattern.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(PathPattern, MeetsPatternsOfTheShell)
{
    const std::tuple<QString, QString, bool> cases[] = {
        {".git/**", "/a/.?it/config", true},
        {".git/**", "/a/*/config", false}, // which finds no hidden names
        {"creation.json", "/a/b/c*.js?n", true},
        {"creation.json", "/a/b/*.md", false},
        {"/w/*.json", "/w/[a-h]ooks.json", true},
        {"/w/*.json", "/w/a/*.json", false},
        {"/w/**", "/*/a", true},
    };
    for (const auto &[pattern, word, meets] : cases)
        EXPECT_EQ(PathPattern(pattern).meets(word), meets) << qPrintable(pattern + " / " + word);
}

TEST(PathPattern, HoldsAPathAgainstAPattern)
{
    const struct {
        QString pattern;
        QStringList matching, others;
    } cases[] = {
        {"*.env", {"/w/.env", "/w/deep/x.env"}, {"/w/x.ENV", "/w/.env/x", "/w/.envs"}},
        {"/w/*", {"/w/a", "/w/"}, {"/w/a/b", "/w"}},
        {"/w/**", {"/w/a/b", "/w/a\nb/c"}, {"/w", "/ww/a"}},
        {"/w/**/x", {"/w/x", "/w/a/b/x", "/w/a\nb/x"}, {"/w/ax", "/x"}},
        {"/w/?.txt", {"/w/a.txt", "/w/🌍.txt"}, {"/w/ab.txt", "/w/.txt"}},
        {"/w/{a,b}[c].*", {"/w/{a,b}[c].d"}, {"/w/ac.d", "/w/{a,b}[c]xd"}},
        {"a**/b", {"/w/ab", "/w/ac/d/b"}, {"/w/acb"}},
        {"/w/Müller/**", {"/w/Mu\u0308ller/a"}, {"/w/Muller/a"}}, // as a folder from another system spells it
        {"*a*b*", {"/w/xaxbx"}, {"/w/a/b", "/w/" + QString(4000, 'a')}},
        {"~/Documents/**", {QDir::homePath() + "/Documents/a"}, {"~/Documents/a", "/Documents/a"}},
    };
    for (const auto &[pattern, matching, others] : cases) {
        for (const QString &path : matching)
            EXPECT_TRUE(PathPattern::matches(pattern, path)) << qPrintable(pattern + " and " + path);
        for (const QString &path : others)
            EXPECT_FALSE(PathPattern::matches(pattern, path)) << qPrintable(pattern + " and " + path);
    }
}

TEST(PathPattern, ResolvesAndShortensPaths)
{
    const QString home = QDir::homePath();
    const std::pair<QString, QString> typed[] = {
        {"", "/w"}, {"a/../b/./c/", "/w/b/c"}, {"/", "/"}, {"//x//y", "/x/y"}, {"~", home}, {"~/a", home + "/a"}, {"~root/a", "/root/a"}};
    for (const auto &[path, meant] : typed)
        EXPECT_EQ(PathPattern::resolved(path, "/w"), meant) << qPrintable(path);
    const std::pair<QString, QString> shown[] = {{home, "~"}, {home + "/a/b", "~/a/b"}, {home + "x", home + "x"}};
    for (const auto &[path, text] : shown)
        EXPECT_EQ(PathPattern::abbreviated(path), text);
    const std::pair<QString, QString> rules[] = {
        {home + "/a/b/c.txt", "~/a/b/**"}, {home + "/a", "~/a"}, {"/etc", "/etc"}, {"/etc/hosts", "/etc/**"}, {home, "~"}};
    for (const auto &[path, pattern] : rules)
        EXPECT_EQ(PathPattern::suggested(path), pattern) << qPrintable(path);
}
