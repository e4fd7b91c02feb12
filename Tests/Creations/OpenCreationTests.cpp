/*
 * Opens a creation with different blueprint settings and checks what reaches the desktop: a served
 * page, a file, a folder or a shell command's result. The blueprint is written anew for each call.
 * In between, the environment is changed to imitate a computer without a browser and then put
 * back, so the order of the steps matters.
 */
#include "Creations/OpenCreation.h"
#include "DesktopBrowser.h"
#include "Failing.h"
#include "Platform/Files.h"
#include "Records/Workspace.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Creations, OpenAsTheirBlueprintSays)
{
    const QTemporaryDir folder;
    const auto open = [&](const QByteArray &settings) {
        const QString blueprint = folder.filePath("extensions/blueprints/site");
        Files::makeFolder(blueprint + "/stages");
        Files::write(blueprint + "/BLUEPRINT.md", "---\ndescription: Sites\n" + settings + "\n---\n");
        Files::write(blueprint + "/stages/1-draft.md", "---\nproduces: index.html\n---\nDraft.");
        return Workspaces::within({.folder = folder.path()},
            [&] { return Creations::open({.handle = "shop", .blueprint = "site", .folder = folder.path()}, false); });
    };
    const DesktopBrowser browser("http");
    // With both settings the served page wins: had the command run, its exit status would have
    // made this fail.
    const std::optional<Service> preview = open("serve: .\nopen: exit 1");
    ASSERT_TRUE(preview);
    EXPECT_EQ(browser.opened, QStringList{preview->address});
    EXPECT_EQ(Services::stop("shop"), 1);

    // A computer without a browser, whose desktop says all the same that it has opened the page.
    const QByteArray programs = qgetenv("PATH"), shared = qgetenv("XDG_DATA_DIRS");
    qunsetenv("BROWSER");
    Files::makeFolder(folder.filePath("bin"));
    // The script succeeds and prints nothing, so it names no program for web pages. As PATH holds
    // only this folder, no other xdg-mime is found.
    Files::write(folder.filePath("bin/xdg-mime"), "#!/bin/sh\n");
    QFile::setPermissions(folder.filePath("bin/xdg-mime"), QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", QFile::encodeName(folder.filePath("bin")));
    qputenv("XDG_DATA_DIRS", QFile::encodeName(folder.path()));
    EXPECT_EQ(failure([&] { open("serve: ."); }), "Couldn't open it. There's no web browser on this computer.");
    Files::makeFolder(folder.filePath("applications"));
    // A handler registered for http in the data folder is enough for the page to open.
    Files::write(folder.filePath("applications/mimeinfo.cache"), "[MIME Cache]\nx-scheme-handler/http=other.desktop;\n");
    EXPECT_TRUE(open("serve: ."));
    qputenv("PATH", programs);
    // An unset variable reads as null, and writing that back would leave it set but empty.
    shared.isNull() ? qunsetenv("XDG_DATA_DIRS") : qputenv("XDG_DATA_DIRS", shared);
    Services::stop("shop");

    const DesktopBrowser desktop("file");
    Files::write(folder.filePath("notes.md"), "Notes");
    Files::write(folder.filePath("start.sh"), "echo");
    open("open: open notes.md");
    open("open: open start.sh"); // which would run it
    EXPECT_EQ(desktop.opened, (QStringList{"file://" + folder.filePath("notes.md"), "file://" + folder.path()}));
    // The name is taken as it stands and isn't expanded by a shell, as the message shows.
    EXPECT_EQ(failure([&] { open("open: open $(touch${IFS}opened)"); }), "Couldn't open it: $(touch${IFS}opened) isn't there yet.");

    // Other commands do run, in the creation's folder, and give no service to return. If one
    // fails, what it printed becomes the reason.
    EXPECT_EQ(open("open: touch opened"), std::nullopt);
    EXPECT_TRUE(QFile::exists(folder.filePath("opened")));
    EXPECT_EQ(failure([&] { open("open: echo No page; exit 1"); }), "Couldn't open it: No page");
    EXPECT_EQ(failure([&] { open("open: exit 1"); }), "Couldn't open it.");
    EXPECT_EQ(
        failure([&] { open(""); }), "The site blueprint doesn't say how to open what it makes; its files are in " + folder.path() + ".");
}
