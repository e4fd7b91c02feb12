#include "DesktopBrowser.h"
#include "FolderTest.h"
#include "Made/Sites.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Wait.h"

using SitesTest = FolderTest;

TEST_F(SitesTest, AreStartedAndStoppedEachByItself)
{
    write("extensions/blueprints/website/BLUEPRINT.md", "---\ndescription: x\nserve: site\n---\nx");
    write("extensions/blueprints/website/stages/1-write.md", "---\nproduces: site\n---\nx");
    write("projects/sea/PROJECT.md", "---\nname: The Sea\n---\n");
    for (const QString creations : {"creations/", "projects/sea/files/"})
        write(creations + "shop/creation.json", R"({"blueprint": "website", "created": "2026-01-01T00:00:00Z"})");
    write("creations/shop/site/index.html", "Hello");
    const Workspace place{.handle = "trial", .folder = folder.path()};
    const std::shared_ptr<Sites> sites = ofWorkspace<Sites>(place);
    sites->refresh();
    ASSERT_TRUE(eventually([&] { return sites->isRead(); }));
    ASSERT_EQ(sites->sites().size(), 2);
    const auto site = [&](const QString &project) { return *std::ranges::find(sites->sites(), project, &Site::project); };
    const QString ours = site("").id, theirs = site("The Sea").id;
    const auto others = sites->others().size(); // what other tests left running

    sites->start(ours);
    EXPECT_TRUE(site("").isStarting);
    ASSERT_TRUE(eventually([&] { return site("").isRunning(); }));
    EXPECT_TRUE(site("").address().startsWith("http://localhost:"));
    EXPECT_EQ(site("").address(), "http://" + site("").place() + '/');
    EXPECT_FALSE(site("The Sea").isRunning()); // though its name is the same
    EXPECT_EQ(sites->others().size(), others);

    sites->start(theirs);
    ASSERT_TRUE(eventually([&] { return !site("The Sea").isStarting; }));
    EXPECT_FALSE(site("The Sea").trouble.isEmpty()); // it has no files yet
    write("projects/sea/files/shop/site/index.html", "Hello");
    const Creation creation = site("The Sea").creation;
    awaited([&] {
        return Workspaces::within(place, [&] { return Services::preview(creation, Blueprints::named(creation.blueprint).value(), false); });
    }); // as an agent does
    sites->noteRunning();
    EXPECT_TRUE(site("The Sea").isRunning());
    EXPECT_EQ(site("The Sea").trouble, "");
    awaited([&] {
        return Workspaces::within(place, [&] { return Services::preview(creation, Blueprints::named(creation.blueprint).value(), true); });
    });
    sites->noteRunning();
    EXPECT_TRUE(site("The Sea").place().endsWith(" · on the network"));
    EXPECT_TRUE(site("The Sea").address().startsWith("http://localhost:"));
    sites->stop(theirs);
    EXPECT_EQ(site("The Sea").trouble, "");
    EXPECT_TRUE(site("").isRunning());
    const QString address = site("").address();
    sites->stop(ours);
    EXPECT_FALSE(site("").isRunning());
    EXPECT_EQ(sites->serversRunning(), others);

    DesktopBrowser browser("http");
    sites->follow(address + "menu.html"); // as it stands in a chat
    ASSERT_TRUE(eventually([&] { return !browser.opened.isEmpty(); }));
    EXPECT_TRUE(site("").isRunning());
    EXPECT_EQ(browser.opened.first(), site("").address() + "menu.html");
    sites->stop(ours);
}

TEST_F(SitesTest, AreNotShownAsRunningWhenTheirProgramHasEnded)
{
    write("extensions/blueprints/lamp/BLUEPRINT.md", "---\ndescription: x\nrun: perl lamp.pl\n---\nx");
    write("extensions/blueprints/lamp/stages/1-write.md", "---\nproduces: lamp.pl\n---\nx");
    write("creations/lamp/creation.json", R"({"blueprint": "lamp", "created": "2026-01-01T00:00:00Z"})");
    write("creations/lamp/lamp.pl", // answers once
        R"(use IO::Socket::INET;
           my $all = IO::Socket::INET->new(LocalAddr => $ENV{HOST}, LocalPort => $ENV{PORT}, Listen => 5);
           my $one = $all->accept; <$one>; print $one "HTTP/1.0 200 Yes\r\n\r\n"; close $one;
           print "out of oil\n"; exit 3;)");
    const std::shared_ptr<Sites> sites = ofWorkspace<Sites>(Workspace{.handle = "trial", .folder = folder.path()});
    sites->refresh();
    ASSERT_TRUE(eventually([&] { return sites->isRead(); }));
    ASSERT_EQ(sites->sites().size(), 1);
    const auto others = sites->serversRunning();
    sites->start(sites->sites().first().id);
    ASSERT_TRUE(eventually([&] { return !sites->sites().first().isStarting; }));
    EXPECT_TRUE(eventually([&] {
        sites->noteRunning();
        return !sites->sites().first().isRunning();
    }));
    EXPECT_EQ(sites->sites().first().trouble, "It ended (exit status 3).\n\nout of oil");
    EXPECT_EQ(sites->serversRunning(), others);
    sites->stop(sites->sites().first().id);
}
