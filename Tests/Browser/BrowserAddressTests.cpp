#include "Browser/BrowserAddress.h"
#include "Browser/BrowserTabLayout.h"

#include <gtest/gtest.h>

TEST(BrowserAddress, LeadsWhereTheUserMeant)
{
    const QString search = "https://www.google.com/search?q=";
    const std::pair<QString, QString> cases[] = {
        {"HTTP://Shop.example/A", "http://shop.example/A"},
        {"about:blank", "about:blank"},
        {"file:///home/a.html", "file:///home/a.html"},
        {" shop.example/a?b ", "https://shop.example/a?b"},
        {"LocalHost:80/a", "http://localhost:80/a"},
        {"10.0.0.999:8080", "http://10.0.0.999:8080"},
        {"10.0.0.1:8080", "http://10.0.0.1:8080"},
        {"10.0.0", search + "10.0.0"},
        {"3com.example", "http://3com.example"},
        {"münchen.de", "https://münchen.de"},
        {"a_b.example", search + "a_b.example"},
        {"shop..example", search + "shop..example"},
        {"node.j", search + "node.j"},
        {"weather", search + "weather"},
        {"mailto:a@b.example", search + "mailto%3Aa%40b.example"},
        {"javascript:alert(1)", search + "javascript%3Aalert%281%29"},
        {"http://a b", search + "http%3A%2F%2Fa%20b"},
        {"a+b & c=d", search + "a%2Bb%20%26%20c%3Dd"},
    };
    for (const auto &[typed, address] : cases)
        EXPECT_EQ(BrowserAddress::typed(typed), QUrl(address)) << qPrintable(typed);
    EXPECT_FALSE(BrowserAddress::typed(" \n"));
}

TEST(BrowserAddress, NamesPagesAndTheirIcons)
{
    EXPECT_EQ(BrowserAddress::usualIcon(QUrl("https://a.example:81/b?c#d")), QUrl("https://a.example:81/favicon.ico"));
    EXPECT_TRUE(BrowserAddress::usualIcon(QUrl("file:///a")).isEmpty());
    EXPECT_EQ(BrowserAddress::title(" ", QUrl()), " ");
    EXPECT_EQ(BrowserAddress::title("", QUrl("about:blank#blocked")), "New Tab");
    EXPECT_EQ(BrowserAddress::title("", QUrl("http://a.example/b")), "a.example");
    EXPECT_EQ(BrowserAddress::title("", QUrl("file:///a/b")), "file:///a/b");
}

TEST(BrowserTabLayout, SharesTheRoom)
{
    const std::tuple<int, qreal, QVariant> cases[] = {{1, 300, 132}, {4, 270, 0}, {6, 300, {}}, {0, 300, 132}};
    for (const auto &[tabs, width, title] : cases)
        EXPECT_EQ(BrowserTabLayout::title(tabs, width), title) << tabs;
    EXPECT_NEAR(BrowserTabLayout::title(3, 300).toReal(), 48.67, 0.01);
}
