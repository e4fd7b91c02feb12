#include "Updates/UpdateManager.h"

#include "FullDisk.h"
#include "LocalServer.h"
#include "PellarUpdater/Releases.h"
#include "Screen.h"

// Build 6 is installed, and a server on this computer publishes what a test puts into "site".
class FoundUpdates : public Releases {
protected:
    FoundUpdates() { useServer(host()); }

    QString host() const { return "127.0.0.1:" + QString::number(server.port()); }
    void publish(int number, const QByteArray &atCheck = "exit 0", const QString &signer = "developer") const
    {
        const QString place = "release " + QString::number(number);
        Release::publish(build(place, number, atCheck, signer), host(), folder.filePath("site"));
    }
    static void look(UpdateManager &manager, bool isOwn = false)
    {
        manager.check(isOwn);
        EXPECT_TRUE(manager.isBusy());
        EXPECT_TRUE(eventually([&] { return !manager.isBusy(); }));
    }

    LocalServer server{[this](const LocalServer::Request &request, LocalServer::Client &client) {
        if (!answer.isEmpty())
            return client.send(answer);
        const std::optional<QByteArray> file = Files::read(folder.filePath("site") + request.target);
        client.reply(file ? 200 : 404, file.value_or(""));
    }};
    QByteArray answer; // in place of the site's
    const AppBundle app = build("Applications", 6);
    const UpdateStateDirectory state = UpdateStateDirectory::make(app);
    UpdateManager manager{app, "2.3", 6, true, true};
};

TEST_F(FoundUpdates, DownloadsANewerBuildOnceAndHandsItOver)
{
    look(manager);
    EXPECT_EQ(manager.status(), "Up to date");
    EXPECT_EQ(manager.lastResult(), "No update has been published yet.");
    publish(6);
    look(manager);
    EXPECT_EQ(manager.lastResult(), "The newest build published is 2.3 (6).");
    const QString newest = folder.filePath("site/updates/stable/latest.json");
    const QByteArray six = Files::existing(newest);

    publish(7);
    QStringList told;
    manager.tell = [&told](const QString &title, const QString &body) { told = {title, body}; };
    look(manager, true);
    EXPECT_EQ(told, QStringList({"Pellar 2.3 is ready to install", "Choose Restart to Update, in Pellar's menu or its Settings."}));
    EXPECT_EQ(manager.lastResult(), "Pellar 2.3 (7) is downloaded and checked. Install it when you're ready.");
    EXPECT_EQ(names(state.path), QStringList({"last-check.txt", "pending.json", "result.txt", "staged"}));
    const qsizetype requests = server.requests().size();
    look(manager);
    EXPECT_EQ(manager.lastResult(), "Pellar 2.3 (7) is already downloaded and checked.");
    EXPECT_EQ(server.requests().size(), requests + 1);
    const QByteArray seven = Files::existing(newest);
    Files::write(newest, six); // it was withdrawn
    look(manager);
    EXPECT_FALSE(manager.hasStagedUpdate() || QFileInfo::exists(state.stagedFolder()));
    Files::write(newest, seven);
    look(manager);

    UpdateManager next(app, "2.3", 6, true, true);
    next.restore();
    EXPECT_EQ(next.status(), "Pellar 2.3 is ready to install");
    bool hasQuit = false;
    next.quit = [&hasQuit] { hasQuit = true; };
    std::function<void()> leave;
    next.leave = [&leave](const std::function<void()> &then) { leave = then; };
    next.restartToUpdate();
    ASSERT_TRUE(leave && !hasQuit); // a page in the browser may hold words that aren't kept
    leave();
    EXPECT_TRUE(hasQuit);
    const QString expected = app.path + ' ' + QString::number(QCoreApplication::applicationPid()) + '\n';
    EXPECT_TRUE(eventually([&] { return Files::textIfReadable(state.helperLog()) == expected; }));

    UpdateManager installed(app, "2.3", 7, true, true);
    installed.restore();
    EXPECT_FALSE(installed.hasStagedUpdate());
    EXPECT_FALSE(QFileInfo::exists(state.stagedFolder()));
}

TEST_F(FoundUpdates, TellsWhyThereIsNoUpdate)
{
    const auto reason = [this](const QByteArray &reply) {
        answer = reply;
        look(manager);
        EXPECT_EQ(state.readResult(), manager.errorMessage());
        return manager.errorMessage();
    };
    const auto reply = [](const QByteArray &head, qsizetype size) {
        return "HTTP/1.1 " + head + "\r\nContent-Length: " + QByteArray::number(size) + "\r\n\r\n" + QByteArray(size, ' ');
    };
    EXPECT_EQ(reason(reply("500 Bad", 0)), "The update server answered with an error (HTTP 500).");
    EXPECT_EQ(reason(reply("302 Found\r\nLocation: http://localhost:1/a", 0)), "The update server answered with an error (HTTP 302).");
    EXPECT_EQ(reason(reply("200 OK", 1 << 20)), "The update server sent too much to be a manifest.");
    EXPECT_EQ(reason(reply("200 OK", (1 << 20) - 1)), "What is said of the newest version can't be read.");
    EXPECT_EQ(manager.status(), "Couldn't look for an update");

    publish(7, "exit 0");
    const QString archive = folder.filePath("site/updates/stable/Pellar-7.zip");
    QFile::remove(archive);
    EXPECT_EQ(reason({}), "The download failed (HTTP 404).");
    publish(8, "exit 1");
    EXPECT_EQ(reason({}), "The update doesn't start on this computer.");
    QFile::remove(folder.filePath("site/updates/stable/Pellar-8.zip"));
    EXPECT_EQ(reason({}), "The update doesn't start on this computer."); // it isn't downloaded again: a package may be there by now
    key("stranger");
    publish(9, "exit 0", "stranger");
    EXPECT_EQ(reason({}), "The update's signature isn't sound, or isn't the developer's own.");
    publish(10);
    const QString latest = folder.filePath("site/updates/stable/latest.json");
    UpdateManifest ofNewerSystem = UpdateManifest::load(latest);
    ofNewerSystem.minimumOS = "99";
    ofNewerSystem.write(latest);
    const qsizetype requests = server.requests().size();
    EXPECT_EQ(reason({}), "The update needs a newer system (glibc 99).");
    EXPECT_EQ(server.requests().size(), requests + 1); // it isn't even downloaded
    EXPECT_EQ(manager.status(), "The update couldn't be downloaded");
    EXPECT_EQ(names(state.path), QStringList({"last-check.txt", "result.txt"}));
    EXPECT_FALSE(manager.hasStagedUpdate());
}

TEST_F(FoundUpdates, GoesOnWithARestartOrSaysWhyItCannot)
{
    publish(7);
    look(manager);
    QStringList told;
    bool hasQuit = false;
    manager.tell = [&told](const QString &title, const QString &body) { told = {title, body}; };
    manager.quit = [&hasQuit] { hasQuit = true; };
    const QString away = app.helper() + ".away";
    ASSERT_TRUE(QFile::rename(app.helper(), away));
    manager.restartToUpdate();
    EXPECT_EQ(told.value(0), "Couldn't restart to update");
    EXPECT_EQ(told.value(1), manager.errorMessage());
    ASSERT_TRUE(QFile::rename(away, app.helper()));
    manager.check(true); // at the same moment
    manager.restartToUpdate();
    EXPECT_FALSE(hasQuit);
    EXPECT_TRUE(eventually([&] { return hasQuit; }));
}

TEST_F(FoundUpdates, IsShownInTheSettings)
{
    publish(7);
    Screen screen("Updates/UpdateSettings", {{"updates", QVariant::fromValue(&manager)}});
    EXPECT_TRUE(screen.named("Pellar 2.3"));
    EXPECT_TRUE(screen.named("Build 6"));
    EXPECT_FALSE(screen.named("Restart to Update"));
    answer = "HTTP/1.1 500 Bad\r\nContent-Length: 0\r\n\r\n";
    look(manager);
    const QString reason = manager.errorMessage();
    EXPECT_TRUE(screen.named(reason));
    answer.clear();
    screen.press("Check for Updates");
    EXPECT_FALSE(screen.named(reason)); // it is of the look before
    ASSERT_TRUE(eventually([&] { return screen.named("Pellar 2.3 is ready to install") != nullptr; }));
    EXPECT_TRUE(screen.named("Last looked now."));
    bool hasQuit = false;
    manager.quit = [&hasQuit] { hasQuit = true; };
    screen.press("Restart to Update");
    EXPECT_TRUE(hasQuit);
    EXPECT_TRUE(screen.named("Installing the update…"));
}
