#include "Creations/Services.h"
#include "LocalServer.h"
#include "Platform/Json.h"
#include "Tools/ToolTest.h"
#include "Wait.h"

class ViewPage : public ToolTest {
protected:
    ViewPage()
    {
        write("site/index.html",
            "<title>Garden</title><body style='margin:0;height:900px'><script>console.error('oak')</script><input id=a>");
        service = awaited([this] { return Services::preview(path("site"), "garden", "Garden", false); });
    }
    ~ViewPage() override { Services::stop("garden"); }

    ToolOutput view(Json input) const
    {
        return awaited([&] { return call("view_page", input); });
    }

    Service service;
};

TEST_F(ViewPage, ShowsAPageWithWhatItsScriptsSaid)
{
    const ToolOutput output =
        view({{"url", service.address + '\n'}, {"width", 390}, {"script", "a.value = 'b'; return a.value"}, {"save", "shots/first.PNG"}});
    EXPECT_TRUE(output.succeeded);
    EXPECT_EQ(output.summary, "200 · 390×900 · 1 error");
    EXPECT_TRUE(output.text.startsWith(service.address +
        " answered 200, titled “Garden”: 390×900 pixels, shown here.\nThe script returned: b\n"
        "Errors the page logged:\n- oak\nThe picture is saved at "));
    ASSERT_EQ(output.pictures.size(), 1);
    EXPECT_EQ(Files::read(path("shots/first.jpg")), output.pictures[0].data);
    ASSERT_EQ(asked.size(), 1);
    answer = {};
    EXPECT_FALSE(view({{"url", service.address}, {"save", "shots/first.jpg"}}).succeeded); // it would replace a picture
    const ToolOutput missing = view({{"url", service.address + "nowhere"}});
    EXPECT_TRUE(!missing.succeeded && missing.summary.startsWith("404 · ") && missing.pictures.size() == 1);
}

TEST_F(ViewPage, KeepsToServicesThatRunHere)
{
    const LocalServer stranger([](const auto &, auto &client) { client.reply(200, "secret"); });
    const QString port = service.address.section(':', -1);
    for (const QString &address :
        {stranger.url().toString(), "http://example.test:" + port, "file://localhost:" + port, QString("http://localhost/")})
        EXPECT_EQ(view({{"url", address}}).summary, "Not a service here") << qPrintable(address);
    const ToolContext own = context;
    context.permissions =
        std::make_shared<Permissions>(Permissions::Rules{.fence = WorkspaceFence{.root = folder, .own = path("workspaces/a")}});
    EXPECT_EQ(view({{"url", service.address}}).summary, "Not a service here"); // it's another workspace's
    context = own;
    EXPECT_EQ(view({{"url", service.address}, {"save", "/tmp/elsewhere.jpg"}}).summary, "Not saved there");
    EXPECT_EQ(
        view({{"url", service.address}, {"region", {{"x", 0.5}, {"y", 0}, {"width", 0.502}, {"height", 1}}}}).summary, "Not a region");
}
