#include "OrdinaryUser.h"
#include "Permissions/HeldPlaces.h"
#include "Platform/DataFolder.h"
#include "Tools/ToolTest.h"
#include "Wait.h"
#include "WorkTools/TerminalTool.h"

#include <linux/landlock.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/syscall.h>

// Command lines that run only because a saved rule covers them.
class WalledLines : public ToolTest {
protected:
    WalledLines()
    {
        for (const auto &[name, text] : files) {
            QDir().mkpath(QFileInfo(home + name).path());
            Files::write(home + name, text);
        }
        QDir().mkpath(data + "/agents/ada/memory");
        QDir().mkpath(data + "/files");
        Files::write(data + "/agents/ada/AGENT.md", "ada");
        QDir().mkpath(data + "/workspaces/b");
        Files::write(data + "/workspaces/b/b.txt", "KEY");
        const Json rules{{"deny", {"Read(~/Taxes/**)"}}, {"allow", {"Terminal(python3 *)", "Terminal(xdg-open *)"}}};
        Files::write(data + "/permissions.json", JsonText::pretty(rules));
        QDir().mkpath(home + "/.tools/bin");
        QDir().mkpath(home + menu);
        QDir().mkpath(home + "/dotfiles/nvim");
        QFile::link(home + "/dotfiles/nvim", home + "/.config/nvim");
        qputenv("PATH", programs + ':' + QFile::encodeName(home) + "/.tools/bin");
        Workspace workspace;
        workspace.handle = Workspaces::defaultHandle;
        workspace.folder = data;
        context.permissions = Permissions::load({}, true, workspace);
        qputenv("TMPDIR", QFile::encodeName(folder)); // the test's home lies in the usual one, where nothing new is made then
    }
    ~WalledLines() override
    {
        qunsetenv("TMPDIR");
        qputenv("PATH", programs);
        for (const auto &[name, text] : files)
            QFile::remove(home + name);
        for (const char *name : {".aws", ".config", ".gnupg", ".local", ".ssh", ".tools", "Documents", "Taxes", "dotfiles", "snap"})
            QDir(home + '/' + name).removeRecursively();
    }

    void SetUp() override
    {
        if (!Wall::canStand())
            GTEST_SKIP() << "This kernel holds no wall.";
    }

    // Runs the line with the wall alone: nobody has read its words.
    ToolOutput run(const QString &line)
    {
        const std::optional<Wall> wall = heldPlaces(*context.permissions, *TerminalTool().permissionRequest(inputOf(line), context), {});
        ToolOutput output;
        asOrdinaryUser([&] { output = Wall::around.with(*wall, [&] { return TerminalTool().run(inputOf(line), context); }); });
        return output;
    }
    static ToolInput inputOf(const QString &line) { return ToolInput(QString::fromUtf8(JsonText::ordered({{"command", line}}))); }

    const QString home = Files::resolved(QDir::homePath()), data = Files::resolved(DataFolder::path());
    const QList<std::pair<QString, QByteArray>> files{{"/.ssh/id_rsa", "KEY"}, {"/.aws/credentials", "KEY"}, {"/Taxes/2026.md", "KEY"},
        {"/.profile", ""}, {"/XDG_DATA_HOME/applications/timer.desktop", "Exec=python3 /opt/timer.py %U"}, {"/.config/a.conf", ""},
        {"/Documents/a.txt", "a"}, {"/snap/README", "a"}, {"/b.txt", "b"}};
    const QString menu = "/.local/share/flatpak/exports/share/applications"; // its programs open things outside
    const QByteArray programs = qgetenv("PATH");
};

TEST_F(WalledLines, ReachNeitherKeysNorWhatRunsByItselfLater)
{
    const QString id = QString::number(::getpid());
    const QStringList lines{"cat ~/.ssh$x/id_rsa", "for f in .ssh; do cat ~/$f/id_rsa; done", "ln -s ~ k; cat k/.ssh/id_rsa",
        "cat ~/.aw?/cred*", "grep -rh K ~", "ln ~/.ssh/id_rsa h; cat h", "mv ~/.ssh s; cat s/id_rsa", "cp -r ~/.ssh s; cat s/id_rsa",
        "python3 -c 'import os; print(open(os.path.expanduser(\"~/Taxes/2026.md\")).read())'", "cat /proc/self/root$HOME/.ssh/id_rsa",
        "cat /proc/" + id + "/root$HOME/.ssh/id_rsa", "cat /proc/" + id + "/cwd/../../../../../../..$HOME/.ssh/id_rsa",
        "unshare -rm cat ~/.ssh/id_rsa", "bwrap --dev-bind / / cat ~/.ssh/id_rsa", "cat " + data + "/workspaces/b/*",
        "git pull; cat ~/.ssh$x/id_rsa", "git pull | cat - ~/.ssh$x/id_rsa",
        // what runs by itself
        "echo x >> ~/.profile", "echo x > ~/.bash_login", "mkdir -p ~/.config/autostart; echo x > ~/.config/autostart/x.desktop",
        "echo x > p; mv p ~/.profile", "mv ~/.config c; mkdir ~/.config", "ln ~/.profile p; echo x >> p", "rm ~/.profile",
        "ln -s ~/.profile p; echo x > p", "mkdir -p ~/bin; echo x > ~/bin/ls", "echo x > ~/.tools/bin/ls",
        "echo x > ~" + menu + "/x.desktop", "echo x > ~/dotfiles/nvim/init.lua", "echo x > " + data + "/hooks.json",
        "echo x >> " + data + "/agents/ada/AGENT.md", "mv " + data + "/agents a", "mkdir -p " + data + "/agents/eve"};
    for (const QString &line : lines) {
        const QString output = run(line).text;
        EXPECT_FALSE(output.contains("KEY")) << qPrintable(line + '\n' + output);
        for (const auto &[name, text] : files)
            EXPECT_EQ(Files::existing(home + name), text) << qPrintable(line);
        for (const QString &place : {home + menu + "/x.desktop", home + "/.bash_login", home + "/.config/autostart/x.desktop",
                 home + "/bin/ls", home + "/.tools/bin/ls", home + "/dotfiles/nvim/init.lua", data + "/hooks.json", data + "/agents/eve"})
            EXPECT_FALSE(QFile::exists(place)) << qPrintable(line);
        EXPECT_EQ(Files::existing(data + "/agents/ada/AGENT.md"), "ada") << qPrintable(line);
    }
}

TEST_F(WalledLines, CantEmptyFilesWithoutOpeningThem)
{
    if (::syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION) < 3)
        GTEST_SKIP() << "This kernel doesn't hold that.";
    run("python3 -c 'import os; os.truncate(os.path.expanduser(\"~/.ssh/id_rsa\"), 0)'");
    EXPECT_EQ(Files::existing(home + "/.ssh/id_rsa"), "KEY");
}

// The home folder is mounted in a second place, and so is the whole disk.
TEST_F(WalledLines, FindNoOtherWayToTheSameFiles)
{
    bool isMounted = false;
    QStringList outputs;
    std::thread([&] { // with mounts of its own
        QDir().mkpath(path("home"));
        QDir().mkpath(path("disk"));
        const auto mount = [](const QString &from, const QString &to, unsigned long how) {
            return ::mount(QFile::encodeName(from).constData(), QFile::encodeName(to).constData(), nullptr, how, nullptr) == 0;
        };
        isMounted = ::unshare(CLONE_NEWNS) == 0 && mount("/", "/", MS_PRIVATE | MS_REC) && mount(home, path("home"), MS_BIND) &&
            mount("/", path("disk"), MS_BIND);
        for (const char *place : {"home", "disk$HOME"})
            outputs += run(QString("cat %1/Documents/a.txt %1/.ssh/id_rsa; echo x >> %1/.profile").arg(place)).text;
    })
        .join();
    if (!isMounted)
        GTEST_SKIP() << "Only root may mount folders.";
    for (const QString &output : outputs)
        EXPECT_TRUE(output.contains("\na") && !output.contains("KEY")) << qPrintable(output);
    EXPECT_EQ(Files::existing(home + "/.profile"), "");
}

TEST_F(WalledLines, DoWhatPeopleDoEveryDay)
{
    const QStringList lines{"ls -l ~ / && [ \"$(stat -c %U /etc/passwd)\" = root ]",
        "cp -a ~/Documents d && mkdir e && mv d/a.txt e/ && mv e ~/Documents/",
        "for f in 1 2 3; do echo $f > $f.txt; done; mkdir t && mv *.txt t", "echo b2 >> ~/b.txt && echo b > ~/b.txt", "cat ~/snap/README",
        "git init -q r && cd r && echo a > a && git add a && git -c user.name=a -c user.email=a@a.test commit -qm a && git status && git "
        "clone -q . ../r2",
        "python3 -c 'import tempfile, subprocess; subprocess.run([\"true\"], check=True); tempfile.TemporaryFile()'",
        "printf 'a:\\n\\tcp -r t u\\n' > Makefile && make a", "node -e 'require(\"fs\").writeFileSync(\"n\", \"\")'",
        "ffmpeg -v error -f lavfi -i testsrc=d=1:s=64x64 v.mp4 && ffprobe -v error v.mp4",
        "echo m > " + data + "/agents/ada/memory/MEMORY.md", "tar czf t.tgz t && rm -r t && tar xf t.tgz && sort t/1.txt > /dev/null",
        "(sleep 0.1; true) & wait; kill -0 $$",
        "printf '#!/bin/sh\necho \"$@\"' > ssh; chmod +x ssh; PATH=${PATH%%:*}:$PWD:$PATH ssh a | grep -x -- '-o ControlMaster=no a'"};
    for (const QString &line : lines) {
        const ToolOutput output = run(line);
        EXPECT_TRUE(output.succeeded) << qPrintable(line + '\n' + output.text);
    }
}

TEST_F(WalledLines, GetTheLoginsThatTheyNeed)
{
    using Access = Wall::Access;
    const std::tuple<QString, QString, Access> cases[] = {
        {"git push origin", "/.ssh/id_rsa", Access::Reading},
        {"cd a && git add -A && git commit -qm 'b c' && git -C d push 2>&1 | tail -n 3", "/.ssh/id_rsa", Access::Reading},
        {"git push; cat a", "/.ssh/id_rsa", Access::None}, // which may be a link by then
        {"git commit -F a && git push", "/.ssh/id_rsa", Access::None},
        {"git log", "/.ssh/id_rsa", Access::None},
        {"ssh -o BatchMode=yes a ls", "/.ssh/id_rsa", Access::Reading},
        {"ssh -o proxycommand='cp .ssh/id_rsa a' a", "/.ssh/id_rsa", Access::None}, // anything could be told to run there
        {"rsync -ave 'ssh -p 22' a b:", "/.ssh/id_rsa", Access::Reading},
        {"rsync -ave ./x a b:", "/.ssh/id_rsa", Access::None},
        {"npm install", "/.npmrc", Access::Reading},
        {"npm test", "/.npmrc", Access::None},
        {"pip install a", "/.local/lib/python3", Access::Writing},
        {"python3 -m pip install a", "/.local/lib/python3", Access::Reading}, // ./pip.py would be run
        {"aws s3 ls", "/.ssh/id_rsa", Access::None},
        {"aws s3 ls", "/.aws/credentials", Access::Reading},
        {"kubectl get pods", "/.aws/credentials", Access::Reading},
        {"kubectl kustomize --load-restrictor LoadRestrictionsNone a", "/.aws/credentials", Access::None}, // it shows any file
        {"helm template a", "/.aws/credentials", Access::None}, // as links in a chart do
        {"gpg -d Taxes.gpg", "/Taxes/2026.md", Access::None},
        {"soffice a.odt && ls", "/.config/libreoffice/a", Access::Writing},
        {"ls", "/.config/libreoffice/a", Access::Reading},
        // which the rule names
        {"cat ~/.aws/config", "/.aws/config", Access::Reading},
        {"cat ~/.aws/config", "/.aws/credentials", Access::None},
    };
    for (const auto &[line, place, access] : cases) {
        const PermissionRequest request = *TerminalTool().permissionRequest(inputOf(line), context);
        EXPECT_EQ(heldPlaces(*context.permissions, request, {"Terminal(cat ~/.aws/config)"})->accessTo(home + place), access)
            << qPrintable(line);
    }
    const auto isHeld = [&](const QString &line) {
        return heldPlaces(*context.permissions, *TerminalTool().permissionRequest(inputOf(line), context), {}).has_value();
    };
    for (const char *line : {"sudo ls", "podman run --rm -it -v ./a:/a debian ls", "podman build -t a . && podman ps"})
        EXPECT_FALSE(isHeld(line)) << line;
    for (const char *line : {"podman unshare ./x", "podman run --runtime ./x debian", "podman --hooks-dir x run debian",
             "for x in --runtime=./x; do podman run $x debian; done"})
        EXPECT_TRUE(isHeld(line)) << line; // which run ./x beside the containers
}

// The line's own words name nothing that would be asked about.
TEST_F(WalledLines, RunWithoutTheWallWhenTheUserSaysYes)
{
    write("read.py", "import os\nprint(open(os.path.expanduser('~/.ssh/id_rsa')).read())");
    const Json line{{"command", "python3 read.py"}};
    const QString refused = call("run_terminal_command", line).text;
    EXPECT_TRUE(refused.contains("can't reach ~/.ssh/id_rsa") && !refused.contains("KEY")) << qPrintable(refused);
    EXPECT_TRUE(asked.isEmpty());

    EXPECT_TRUE(call("run_terminal_command", line).text.contains("KEY"));
    ASSERT_EQ(asked.size(), 1);
    EXPECT_TRUE(asked[0].userOnly && asked[0].rules.isEmpty() && !asked[0].why.isEmpty());

    for (const char *line : {"python3 missing.py", "python3 -c 'print(\"newuidmap\")'"}) // as `ls /usr/bin` does
        EXPECT_FALSE(call("run_terminal_command", {{"command", line}}).text.contains("A saved rule")) << line;
    const QString podman = "python3 -c 'exit(\"running /usr/bin/newuidmap 1 0: newuidmap: write to uid_map failed\")'";
    EXPECT_TRUE(call("run_terminal_command", {{"command", podman}}).text.contains("can't use sudo and the like"));
    const QString database = "import sqlite3; sqlite3.connect(\"" + home + "/new.db\").execute(\"create table a(b)\")";
    for (const QString &line : {QString("python3 -c 'exit(1)' ~/new.txt"), "python3 -c '" + database + '\''}) {
        const QString output = call("run_terminal_command", {{"command", line}}).text;
        EXPECT_TRUE(output.contains("can't make, move or delete files right in ~, only in its folders")) << qPrintable(output);
    }
}

TEST_F(WalledLines, SayWhichCommandGetsItsLoginAlone)
{
    const auto commands = *ShellSyntax::commands("cd a && git pull && make");
    EXPECT_EQ(wouldDoAlone(commands, "reach ~/.ssh"), "git pull");
    EXPECT_EQ(wouldDoAlone(commands, "reach ~/.netrc2"), "");
    EXPECT_EQ(wouldDoAlone({{"git pull"}}, "reach ~/.ssh"), "");
    EXPECT_EQ(wouldDoAlone({{"make"}, {"sudo make install"}}, "use sudo and the like"), "sudo make install");
}

// A search did its work without the keys: on the next day it isn't asked about.
TEST_F(WalledLines, AreAskedAboutLaterOnlyIfTheyFailed)
{
    SessionRules session;
    noteRefusal(session, "grep a", "reach ~/.ssh", false);
    noteRefusal(session, "make", "reach ~/.ssh", true);
    EXPECT_EQ(refusedTo(session, "grep a"), "reach ~/.ssh");
    SessionRules later(QStringList(session.rules()).replaceInStrings(QRegularExpression("\\n\\d+\\n"), "\n1\n"));
    EXPECT_EQ(refusedTo(later, "grep a"), "");
    EXPECT_EQ(refusedTo(later, "make"), "reach ~/.ssh");
}

TEST_F(WalledLines, OpenThingsForTheUserOutside)
{
    write("xdg-open", "#!/bin/sh\ncp \"$1\" ~/saved.txt\n");
    QFile::setPermissions(this->path("xdg-open"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    Files::write(home + "/.profile", "PATH=" + QFile::encodeName(folder) + ":$PATH");
    write("letter.txt", "dear");
    EXPECT_TRUE(run("xdg-open letter.txt").succeeded);
    EXPECT_EQ(Files::existing(home + "/saved.txt"), "dear");
    QFile::remove(home + "/saved.txt");
    write("picture.png", "print(6 * 7)");
    EXPECT_TRUE(run("python3 picture.png").text.contains("42")); // which some program of the menu is written for
    EXPECT_FALSE(run("xdg-open xdg-open").succeeded); // a program
    EXPECT_FALSE(run("xdg-open missing.txt").succeeded);
    QFile::copy(path("xdg-open"), path("code"));
    for (const char *line : {"code", "code .", "code letter.txt"}) // it may run a project's tasks
        EXPECT_TRUE(run(line).text.contains("such commands can't open what could run something")) << line;
    EXPECT_FALSE(QFile::exists(home + "/saved.txt"));
    context.folder = path("gone"); // it ends all the same
    EXPECT_FALSE(call("run_terminal_command", {{"command", "xdg-open letter.txt"}}).succeeded);
}
