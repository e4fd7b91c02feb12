#include "Formats/Git.h"
#include "OrdinaryUser.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"
#include "Wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Git, KeepsAndUndoesSnapshots)
{
    const QTemporaryDir root;
    const QString folder = root.path();
    Files::write(root.filePath("a.txt"), "one");
    EXPECT_FALSE(Git::hasChanges(folder));
    EXPECT_THROW(Git::undoLast("Ann", folder), Failure);

    Git::commit("Ann's $draft \"1\"\tnew", "Ann O'Neil", folder);
    Git::commit("Nothing new", "Ann", folder);
    EXPECT_FALSE(Git::hasChanges(folder));
    Files::write(root.filePath("a.txt"), "two");
    Files::makeFolder(root.filePath("new"));
    Files::write(root.filePath("new/ü -> \"b\"\t.txt"), "text");
    EXPECT_EQ(Git::changedFiles(folder), (QStringList{"a.txt", "new/ü -> \"b\"\t.txt"}));
    Git::commit("-m", "Bo", folder);

    const QList<Git::Snapshot> history = Git::history(folder, 5);
    ASSERT_EQ(history.size(), 2);
    EXPECT_EQ(history[0].message, "-m");
    EXPECT_EQ(history[1].message, "Ann's $draft \"1\"\tnew");
    EXPECT_EQ(history[1].author, "Ann O'Neil");
    EXPECT_EQ(history[1].day, QDate::currentDate().toString(Qt::ISODate));

    EXPECT_EQ(Git::undoLast("Ann", folder), "-m");
    EXPECT_EQ(Files::read(root.filePath("a.txt")), "one");
    EXPECT_EQ(Git::history(folder, 5).size(), 3);
    Git::run({"mv", "a.txt", "c.txt"}, folder);
    EXPECT_EQ(Git::changedFiles(folder), QStringList{"c.txt"});
    EXPECT_TRUE(Programs::run({.program = "git", .arguments = {"fsck", "--strict"}, .folder = folder}).succeeded());
}

TEST(Git, PassesOverWhatCantBeRead)
{
    const QTemporaryDir root;
    const QString folder = root.path(), closed = root.filePath("[a] b"), data = root.filePath("data");
    Files::write(root.filePath("page"), "one");
    Git::commit("One", "Ann", folder);
    Files::write(root.filePath("page"), "two");
    Files::write(closed, "kept");
    Files::makeFolder(data + "/base");
    for (const QString &path : {closed, data})
        QFile::setPermissions(path, QFile::Permissions());
    asOrdinaryUser([&] {
        Git::commit("Two", "Ann", folder);
        EXPECT_EQ(Git::history(folder, 5).size(), 2);
        EXPECT_EQ(Git::changedFiles(folder), QStringList());
        EXPECT_NO_THROW(Git::run({"clean", "-fdq"}, folder)); // as when changes are undone
    });
    QFile::setPermissions(data, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    QFile::setPermissions(closed, QFile::ReadOwner | QFile::WriteOwner);
    Git::commit("Three", "Ann", folder);
    EXPECT_EQ(Git::run({"show", "HEAD:[a] b"}, folder), "kept");
}

TEST(Git, GoesOnAfterItWasKilled)
{
    const QTemporaryDir root;
    Files::write(root.filePath("a"), "one");
    Git::commit("One", "Ann", root.path());
    const QString branch = Git::run({"symbolic-ref", "HEAD"}, root.path()).trimmed();
    Files::write(root.filePath("a"), "two");
    for (const QString &lock : {QString("index"), QString("HEAD"), branch})
        Files::write(root.filePath(".git/" + lock + ".lock"), "");
    Git::commit("Two", "Ann", root.path());
    EXPECT_EQ(Git::history(root.path(), 5).size(), 2);

    // Somebody who is still at work keeps theirs, from wherever they work.
    Files::write(root.filePath("a"), "three");
    Task<ProgramResult> other([&] {
        const QString work = "exec 9>.git/index.lock; cd /; sleep 2.5; rm '" + root.filePath(".git/index.lock") + "'";
        return Programs::run({.program = "sh", .arguments = {"-c", work}, .folder = root.path()});
    });
    EXPECT_TRUE(eventually([&] { return QFileInfo::exists(root.filePath(".git/index.lock")); }));
    Git::commit("Three", "Ann", root.path());
    EXPECT_TRUE(other.get().succeeded());
    EXPECT_EQ(Git::history(root.path(), 5).size(), 3);
}

TEST(Git, RunsNoProgramThatTheFolderNames)
{
    const QTemporaryDir root;
    const QString folder = root.path(), program = root.filePath(".git/program"), ran = root.filePath("ran");
    Files::write(root.filePath("a"), "one");
    Git::run({"init", "-q"}, folder);
    Files::write(program, "#!/bin/sh\ntouch '" + ran.toUtf8() + "'\n", QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    for (const char *hook : {"pre-commit", "post-commit", "post-index-change", "reference-transaction"})
        QFile::link(program, root.filePath(QString(".git/hooks/") + hook));
    for (const char *setting : {"core.fsmonitor", "gpg.program", "core.editor", "core.pager", "diff.external"})
        Git::run({"config", setting, program}, folder);
    for (const char *setting : {"commit.gpgSign", "log.showSignature"})
        Git::run({"config", setting, "true"}, folder);
    // A repository within it has a filter too.
    Files::write(root.filePath(".gitattributes"), "a filter=own merge=own");
    Files::makeFolder(root.filePath("inner"));
    Files::write(root.filePath("inner/b"), "one");
    Files::write(root.filePath("inner/.gitattributes"), "b filter=inner");
    Git::commit("Inner", "Bo", root.filePath("inner"));
    for (const char *setting : {"filter.own.clean", "filter.own.smudge", "merge.own.driver"})
        Git::run({"config", setting, program}, folder);
    Git::run({"config", "filter.inner.clean", program}, root.filePath("inner"));

    Git::commit("One", "Ann", folder);
    Files::write(root.filePath("a"), "two");
    Files::write(root.filePath("inner/b"), "two");
    Git::commit("Two", "Ann", folder);
    EXPECT_EQ(Git::undoLast("Ann", folder), "Two");
    EXPECT_FALSE(Git::hasChanges(folder));
    EXPECT_EQ(Files::read(root.filePath("a")), "one");
    EXPECT_FALSE(QFileInfo::exists(ran));
}

TEST(Git, ChangesNothingOutsideOfTheFolder)
{
    const QTemporaryDir root;
    const QString folder = root.filePath("folder");
    Files::makeFolder(folder);
    Files::write(folder + "/a", "theirs");
    Git::commit("One", "Ann", folder);
    Files::write(root.filePath("a"), "mine");
    Git::run({"config", "core.worktree", root.path()}, folder);
    Git::run({"reset", "-q", "--hard"}, folder);
    EXPECT_EQ(Files::read(root.filePath("a")), "mine");
}
