#include "Formats/UnusualRepository.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(UnusualRepository, IsAnyThatMayHaveGitRunPrograms)
{
    struct Case {
        const char *line; // makes it, in an ordinary repository
        QStringList own;
    };
    const Case cases[] = {
        {"git remote add origin https://a.test/b; git config branch.main.remote origin; git config user.name 'Ada \"L\"'", {}},
        {"git worktree add -q ../c && rm -r .git/hooks && cd ../c", {}},
        {"git worktree add -q ../c && git config core.pager x", {"core.pager = x"}}, // once for both
        {"git config core.fsmonitor ./x", {"core.fsmonitor = ./x"}},
        {"printf '[CORE] fsmonitor = x' >> .git/config", {"[CORE] fsmonitor = x"}},
        {"printf '[user]\\nname = \\\\\\n[core]\\n' >> .git/config", {"name = \\"}},
        {"git config alias.st '!x'", {"alias.st = !x"}},
        {"git config core.worktree /", {"core.worktree = /"}},
        {"git remote add a ext::x", {"remote.a.url = ext::x"}},
        {"git remote add a ../b", {"remote.a.url = ../b"}},
        {"mkdir x; git config branch.main.remote x", {"branch.main.remote = x"}},
        {"git config include.path ../x; git config -f x gpg.program y", {"include.path = ../x", "gpg.program = y"}},
        {"git config extensions.worktreeConfig true; git config --worktree core.pager x", {"core.pager = x"}},
        {"touch .git/hooks/post-merge; chmod +x .git/hooks/*", {"hooks/post-merge"}},
        {"mkdir x; touch x/post-merge; chmod +x x/*; git config core.hooksPath x", {"core.hooksPath = x", "hooks/post-merge"}},
        {"git config core.pager x; mkdir c; mv .git/config .git/objects .git/refs c; echo ../c > .git/commondir", {"core.pager = x"}},
        {"mkdir -p c/d; cp -r .git/* c; git config -f c/config core.pager x; ln -s ../c/d .git/l; echo l/.. > .git/commondir",
            {"core.pager = x"}}, // as git sees it, "l/.." isn't .git
        {"git config core.pager x; mv .git c; echo gitdir: c > .git", {"core.pager = x"}},
        {"cp -r .git c; git config core.pager x; mv .git 'c '; echo 'gitdir: c ' > .git", {"core.pager = x"}},
        {"mv .git c; echo gitdir: d > .git", {"settings that can't be found"}},
        {"git config core.pager x; mv .git/* .; rmdir .git", {"core.pager = x"}},
        {"mkdir .git/rebase-merge; echo 'exec x' > .git/rebase-merge/git-rebase-todo", {"exec x"}},
        {"git init -q x; git -C x commit -q --allow-empty -m a; git add x; git -C x config core.pager y", {"core.pager = y"}},
    };
    for (const auto &[line, own] : cases) {
        const QTemporaryDir disk;
        const QString folder = Files::resolved(disk.path()) + "/b";
        Files::makeFolder(folder);
        Programs::run({.program = "sh",
            .arguments = {"-c", QString("git init -q -b main && git commit -q --allow-empty -m a && { %1; }").arg(line)},
            .folder = folder,
            .environment = {
                {"GIT_AUTHOR_NAME", "a"}, {"GIT_AUTHOR_EMAIL", "a"}, {"GIT_COMMITTER_NAME", "a"}, {"GIT_COMMITTER_EMAIL", "a"}}});
        QStringList found;
        for (const UnusualRepository &repository : UnusualRepository::around({folder + "/a.txt", disk.path() + "/c"}))
            found += repository.own;
        EXPECT_EQ(found, own) << line;
    }
}
