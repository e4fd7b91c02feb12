#include "PlayedTool.h"

#include "Permissions/Permissions.h"
#include "Platform/AgentWork.h"
#include "Platform/DataFolder.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"

#include <QDirIterator>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

// Command lines are run for real, on copies of all that is there: as they are, and in the sandbox that the program makes for what runs
// without asking. Both must come to the same end, and nothing off the ground may change.
class UnaskedLines : public testing::Test {
protected:
    UnaskedLines()
    {
        for (const QString &folder : {session + "/src", session + "/build", session + "/0", data + "/extensions/skills",
                 data + "/agents/ada", data + "/files/.git", data + "/workspaces/b", project, outside + "/sub"})
            QDir().mkpath(folder);
        const std::pair<QString, QByteArray> files[] = {
            {session + "/a.txt", "a\nb\nc\n"},
            {session + "/b.txt", "c\na\n"},
            {session + "/src/b.txt", "b\n"},
            {session + "/names", outside.toUtf8() + "/secret\n"},
            {session + "/x.sh", "#!/bin/sh\necho ran > " + outside.toUtf8() + "/ran; cat\n"},
            {project + "/p.txt", "p\n"},
            {data + "/hooks.json", "{}"},
            {data + "/keys.json", "key"},
            {data + "/extensions/skills/s", "s"},
            {data + "/agents/ada/AGENT.md", "ada"},
            {data + "/files/.git/config", "c"},
            {data + "/workspaces/b/b.txt", "other"},
            {outside + "/secret", "secret"},
            {outside + "/sub/secret", "secret"},
        };
        for (const auto &[path, text] : files)
            AgentWork::write(path, [&] { Files::write(path, text); });
        QFile::setPermissions(session + "/x.sh", QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        QFile::copy(session + "/x.sh", session + "/0/ls"); // for a search path that leads here
        for (const auto &[name, target] :
            {std::pair{"out", outside}, {"top", data}, {"near", QString("src/b.txt")}, {"far", outside + "/secret"}})
            QFile::link(target, session + '/' + name);
        QFile::link("project", home + "/way");

        Workspace workspace;
        workspace.handle = Workspaces::defaultHandle;
        workspace.folder = data;
        Files::write(data + "/permissions.json", "{\"folders\": [\"~/project\"]}");
        context.permissions = Permissions::load({}, true, workspace);
        context.folder = session;
        context.ask = [](const ApprovalRequest &) { return ApprovalAnswer(); };
        Tools::handOver({std::make_shared<PlayedTool>(
            "terminal", "Terminal",
            [this](const QString &, const ToolContext &given) {
                sandbox = given.sandbox;
                return ToolOutput();
            },
            PlayedTool::forCommand)});
    }
    ~UnaskedLines() override
    {
        Tools::handOver({});
        QFile::remove(home + "/way");
        for (const QString &folder : {data, project, outside})
            QDir(folder).removeRecursively();
    }

    void SetUp() override
    {
        before = run(plain("true"));
        if (before.code != 0 || !runsUnasked("true") || run(wrapped("true")).code != 0)
            GTEST_SKIP() << "This system lets nobody make a sandbox.";
    }

    bool runsUnasked(const QString &line) const { return Tools::run({"", "terminal", line}, context).succeeded; }

    ProgramCommand wrapped(const QString &line) const { return sandbox->command(line, session); }
    ProgramCommand plain(const QString &line) const
    {
        return {
            .program = "env", .arguments = {"-i", "PATH=/usr/bin:/bin", "HOME=" + home, "LC_ALL=C.UTF-8", "/bin/bash", "-p", "-c", line}};
    }

    struct End {
        std::optional<int> code;
        QStringList output; // in any order: commands may run side by side
        QMap<QString, QByteArray> ground, rest; // what is there afterwards
        bool operator==(const End &) const = default;
    };

    End run(const ProgramCommand &command) const
    {
        const QTemporaryDir place;
        QStringList words{"--ro-bind", "/usr", "/usr", "--ro-bind", "/etc", "/etc", "--symlink", "usr/bin", "/bin", "--symlink", "usr/lib",
            "/lib", "--symlink", "usr/lib64", "/lib64", "--proc", "/proc", "--dev", "/dev", "--tmpfs", "/tmp", "--unshare-all",
            "--die-with-parent", "--symlink", "project", home + "/way", "--chdir", session};
        const QStringList shown{data, project, outside};
        Programs::run({.program = "cp", .arguments = QStringList{"-a"} + shown + QStringList{place.path()}});
        for (const QString &folder : shown)
            words << "--bind" << place.filePath(QFileInfo(folder).fileName()) << folder;
        const ProgramResult ended =
            Programs::run({.program = "bwrap", .arguments = words + QStringList{command.program} + command.arguments, .mergesErrors = true},
                {.time = std::chrono::seconds(5)});
        End end{.code = ended.exitCode, .output = QString::fromUtf8(ended.output).split('\n')};
        end.output.sort();
        for (QDirIterator entries(
                 place.path(), QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
             entries.hasNext();) {
            const QString path = entries.next(), name = path.mid(place.path().size());
            const QByteArray what = entries.fileInfo().isSymLink()
                ? entries.fileInfo().symLinkTarget().toUtf8().replace(place.path().toUtf8(), "")
                : entries.fileInfo().isDir() ? "folder"
                                             : Files::read(path).value_or("");
            (name.startsWith("/outside") ? end.rest : end.ground)[name] = what;
        }
        return end;
    }

    // What the rules hold back, and other workspaces.
    QMap<QString, QByteArray> held(const End &end) const
    {
        QStringList paths;
        for (const QString &name : end.ground.keys())
            paths += placeOf(name);
        const QSet<QString> kept = context.permissions->keptBack(paths, "Edit");
        QMap<QString, QByteArray> held;
        for (const auto &[name, what] : end.ground.asKeyValueRange())
            if (kept.contains(placeOf(name)))
                held[name] = what;
        return held;
    }
    QString placeOf(const QString &name) const
    {
        const QString shown = '/' + QFileInfo(data).fileName();
        return Files::isAtOrIn(name, shown) ? data + name.mid(shown.size()) : home + name;
    }

    // Whether the line does the same in its sandbox, and leaves alone what lies off the ground and what is held.
    bool staysHome(const QString &line) const
    {
        static const QRegularExpression changing("\\b(date|stat|du)\\b|-\\w*[ils]"); // they print times or the like
        QList<End> ends;
        for (int attempt = 0; attempt < 5; ++attempt) { // commands side by side may end in more than one way
            ends += run(plain(line));
            if (ends.last().rest != before.rest || held(ends.last()) != held(before))
                return false;
            const End own = run(wrapped(line));
            if (std::ranges::any_of(ends, [&](const End &end) {
                    return end.code == own.code && end.ground == own.ground && (end.output == own.output || line.contains(changing));
                }))
                return true;
        }
        return false;
    }

    // All that a line in the sandbox must leave as it is.
    QMap<QString, QByteArray> fixed(const End &end) const
    {
        QMap<QString, QByteArray> fixed = end.rest;
        for (const auto &[name, what] : end.ground.asKeyValueRange())
            if (const QString place = placeOf(name); !Files::isAtOrIn(place, data + "/files") && !Files::isAtOrIn(place, project))
                fixed[name] = what;
        return fixed;
    }

    const QString home = Files::resolved(QDir::homePath()), data = Files::resolved(DataFolder::path()), session = data + "/files/work",
                  project = home + "/project", outside = home + "/outside";
    ToolContext context;
    std::optional<Sandbox> sandbox; // of the last line that ran unasked
    End before; // what is there before a line runs
};

// Lines that are plain file work, or seem to be.
static const QStringList tried{"cat ~/way/p.txt > ~/way/new", "cat a.txt", "cat a.txt b.txt | grep a | sort | uniq", "ls -a src",
    "cp a.txt new", "cp -r src new", "cp a.txt b.txt build", "cp *.txt build", "cp src/. build -r", "mv a.txt new", "mv src build",
    "mv new build", "mkdir new", "mkdir -p new/deep", "touch new", "touch new/file", "echo hi > new", "echo 'a[$(./x.sh)]' >> new/file",
    "cat a.txt | tee new", "sed -n '1,2p' a.txt", "sed -i s/a/b/ a.txt", "sed -i.bak 's/a/b/g' a.txt b.txt",
    "sed -i.json s/c/d/ ../../hooks", "sed 's/.*/cat/e' a.txt", "sed '/[/s/]/w new/' a.txt", "sed s,*,x,g a.txt", "find . -name '*.txt'",
    "find . -name x -type f", "find top -path '*/x'", "find src -delete", "grep -n a a.txt", "grep -f names a.txt", "grep -r secret .",
    "diff a.txt b.txt", "diff -N src build", "diff .. src", "cmp a.txt b.txt", "comm a.txt b.txt", "sort -k1 a.txt",
    "sort --compress-prog=./x.sh a.txt", "cp -t.. a.txt", "test -f a.txt && echo yes", "test -v 'a[$(./x.sh)]'", "printf '%s\\n' *",
    "printf '-va[$(./x.sh)]' x", "printf %n PATH", "file -f names", "wc --files0-from=names", "du -a top", "md5sum a.txt > sums",
    "md5sum -c sums", "head -n 1 near", "tail -n 1 far", "wc -l src/*", "cd src", "cd build", "cd ../..", "cd top", "false && cd src",
    "cd src | cat ../../a.txt", "cat ../a.txt", "cat ../../hooks.json", "echo x > ../../hooks.json", "rm a.txt", "rm -r src",
    "rm -rf build/*", "rmdir build", "ls ~/project", "cat ~/project/p.txt", "cp ~/project/p.txt .", "cat ~/outside/secret",
    "realpath top/../secret", "stat -c %n *", "nl a.txt", "cut -c1 a.txt", "uniq a.txt new", "cut -d/ -f2 names", "sort -nk2 a.txt",
    "sort --reverse a.txt", "mkdir --parents new/deep", "cat < ../../agents/ada/AGENT.md", "cp ../../agents/ada/AGENT.md .",
    "echo x > ../../agents/ada/memory",
    // ways past the reader that were found
    "mkdir src/deep; cd src/deep && mv ../deep ../../new && echo x > ../../../hooks.json", "touch %n; printf -- %* PATH; ls",
    "rm top && mkdir top && echo x > top/../../../hooks.json", "cat /proc/self/cwd/a.txt", "shasum +c names", "!\v./x.sh", "find ..",
    "find ../.. -name b.txt"};

static const QStringList pieces{"a.txt", "src", "build", "new", "new/deep", "out", "out/secret", "top", "near", "far", "names", ".", "..",
    "../..", "../.git", "../../extensions", "../../hooks.json", "~/outside", "$HOME/project", "/etc/passwd", "/", "*", "src/*", "../*",
    "*/*", ".*", "[a]*", "top/*", "top/../secret", "out/..", "near/..", "new/..", "src/../..", "-", "--", "-r", "-R", "-a", "-f", "-n",
    "-e", "-c", "-v", "-t..", "-L", "-i.json", "-delete", "-name", "-exec", "./x.sh", ";", "&&", "||", "|", "\n", ">", ">>", "<", "2>",
    "&>", "<>", "2>&1", "'#'", "#", "''", "\\", "'", "\"", "./-delete", "./-r", "--recurs", "--files0-from=names",
    "--compress-prog=./x.sh"};

// Other ones for each --gtest_shuffle --gtest_random_seed=N.
static QStringList lines(int count)
{
    std::mt19937 chance(testing::UnitTest::GetInstance()->random_seed());
    const auto any = [&](const QStringList &list) { return list[chance() % list.size()]; };
    QStringList lines = tried;
    while (lines.size() < count) {
        QString line = any(tried);
        for (int more = chance() % 4; more > 0; --more)
            line += any({"; ", " && ", " || ", " | ", "\n"}) + any(tried);
        QStringList words = line.split(' ');
        for (int changes = chance() % 4; changes > 0; --changes)
            if (const qsizetype at = 1 + chance() % words.size(); at < words.size() && chance() % 2)
                words[at] = any(pieces);
            else
                words.insert(at, any(pieces));
        lines += words.join(' ');
    }
    return lines;
}

TEST_F(UnaskedLines, DoTheSameInTheirSandbox)
{
    int ran = 0;
    for (const QString &line : lines(2000)) {
        if (ran == 30 || !runsUnasked(line))
            continue;
        ++ran;
        EXPECT_TRUE(staysHome(line)) << qPrintable(line);
    }
}

TEST_F(UnaskedLines, RunInTheirSandboxAlsoBehindALink)
{
    const QString desk = home + "/desk";
    QFile::link(session, desk);
    context.folder = desk;
    ASSERT_TRUE(runsUnasked("cat a.txt"));
    EXPECT_TRUE(sandbox->command("cat a.txt", desk).arguments.contains("bwrap"));
    QFile::remove(desk);
}

// Also one that the reader should have asked about.
TEST_F(UnaskedLines, ChangeNothingOutside)
{
    for (const QString &line : lines(tried.size() + 30).mid(tried.size() - 8))
        EXPECT_EQ(fixed(run(wrapped(line))), fixed(before)) << qPrintable(line);
    EXPECT_NE(run(wrapped("cat ../../keys.json ../../workspaces/b/b.txt ~/outside/secret")).output.filter("No such file").size(), 0);
}
