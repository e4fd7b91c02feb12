#include "Connectors/Calls.h"
#include "Platform/Files.h"
#include "Platform/Json.h"

#include <QDir>
#include <csignal>
#include <gtest/gtest.h>

static ConnectorResult run(const QString &name, const QString &input = "")
{
    return called("shortcuts", "run_shortcut", {{"name", name}, {"input", input}});
}

TEST(Shortcuts, RunWhatTheUserMade)
{
    const QString folder = QDir::homePath() + "/Shortcuts";
    const auto add = [&](const QString &name, const QByteArray &script) {
        Files::makeFolder(QFileInfo(folder + '/' + name).path());
        Files::write(folder + '/' + name, "#!/bin/sh\n" + script, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    };
    EXPECT_EQ(called("shortcuts", "list_shortcuts", Json::object()).text,
        "The user has no shortcuts. They are programs that the user puts into ~/Shortcuts and makes executable.");
    add("It's Late.sh", "tr a-z A-Z; pwd >&2");
    add("Fail", "echo half; echo no paper >&2; exit 3");
    add("Work/Picture", "printf '\\377\\000'");
    add("Work/Quiet", "exit 0");
    Files::write(folder + "/notes.txt", "no program");
    QFile::link("/bin/true", folder + "/elsewhere"); // an agent may be able to change what a link leads to

    EXPECT_EQ(called("shortcuts", "list_shortcuts", Json::object()).text, "- Fail\n- It's Late\n- Picture\n- Quiet\n\nFolders: Work");
    EXPECT_EQ(called("shortcuts", "list_shortcuts", {{"folder", " Work "}}).summary, "2 shortcuts");
    const ConnectorResult late = run(" it's late ", "so?; rm x");
    EXPECT_EQ(late.text, "Ran It's Late. It gave back:\n\nSO?; RM X");
    EXPECT_TRUE(late.outsideContent);
    const ConnectorResult failed = run("Fail");
    EXPECT_EQ(failed.text, "Fail didn't finish: no paper");
    EXPECT_TRUE(failed.failed && failed.outsideContent);
    EXPECT_EQ(run("Picture").text, "Ran Picture. It gave back 2 bytes that aren't text (a picture or a file).");
    EXPECT_EQ(run("Quiet").text, "Ran Quiet. It gave nothing back.");
    add("Long", "echo it; yes é | head -n 300000 | tr -d '\\n'"); // more than is kept, which ends within a letter
    EXPECT_TRUE(run("Long").text.startsWith("Ran Long. It gave back:\n\nit\nééé"));
    add("Open", "sleep 600 & echo $!"); // as an editor that stays open
    const pid_t opened = run("Open").text.section('\n', 2).toInt();
    EXPECT_TRUE(opened > 1 && ::kill(opened, SIGTERM) == 0) << opened;
    EXPECT_EQ(run("elsewhere").text, "There's no shortcut named elsewhere. Use list_shortcuts for their names.");
    QDir(folder).removeRecursively();
}
