#include "Platform/ChildProgram.h"
#include "Platform/Failure.h"
#include "Platform/Program.h"

#include <QDir>
#include <QTcpServer>
#include <QTest>
#include <gtest/gtest.h>

static Program started(const QString &line)
{
    Program program;
    program.start(line, QDir::tempPath(), {});
    return program;
}

static bool ends(const Program &program, const QString &how)
{
    return QTest::qWaitFor([&] { return program.state().ended.has_value(); }) && *program.state().ended == how;
}

static bool writes(const Program &program, const QString &output)
{
    return QTest::qWaitFor([&] { return program.state().output == output; });
}

TEST(Program, TellsItsOutputAndItsEnd)
{
    const Program program = started("printf '\\303'; sleep 0.05; printf '\\251 and '; sleep 0.05; echo more >&2; exit 3");
    EXPECT_TRUE(ends(program, "It ended (exit status 3)."));
    EXPECT_EQ(program.state().output, "é and more\n"); // a letter may come in two pieces
}

TEST(Program, KeepsTheEndOfALongOutput)
{
    const Program program = started("head -c 900000 /dev/zero | tr '\\0' a; printf end");
    EXPECT_TRUE(ends(program, "It ended (exit status 0)."));
    EXPECT_EQ(program.state().output, QString(199'997, 'a') + "end");
}

TEST(Program, IsKilledWhenItDoesNotStop)
{
    Program program = started("trap '' TERM; echo ready; while :; do sleep 0.1; done");
    ASSERT_TRUE(writes(program, "ready\n"));
    program.stop();
    EXPECT_TRUE(ends(program, "It ended (signal 9)."));
}

TEST(Program, EndsWithAllThatItStartedWhenTheApplicationEnds)
{
    const Program program = started("sleep 100 & echo ready; wait");
    ASSERT_TRUE(writes(program, "ready\n"));
    ChildProgram::killAll();
    EXPECT_TRUE(ends(program, "It ended (signal 9).")); // the one in the background held the output open
}

TEST(Program, FailsToStartInAMissingFolder)
{
    Program program;
    EXPECT_THROW(program.start("true", "/no/such/folder", {}), Failure);
    EXPECT_TRUE(program.state().ended);
    EXPECT_FALSE(program.state().processID);
}

TEST(Program, FindsAFreePort)
{
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));
    const int taken = other.serverPort();
    const std::optional<int> free = Program::freePort(taken, {taken + 1});
    ASSERT_TRUE(free);
    EXPECT_GT(*free, taken + 1);
}

TEST(Program, PicksOutTheErrorsOfABuild)
{
    const QString error = "main.c:1:1: error: x\n  code\n  ^\n";
    EXPECT_EQ(Program::problems("start\n" + error + "\nother\n" + error + "main.c:2:1: warning: y", 1000), error.trimmed());
    EXPECT_EQ(Program::problems("one\ntwo\nerror: Build failed\n", 24), "two\nerror: Build failed");
    EXPECT_EQ(Program::problems(error, 9), "main.c:1:");
}
