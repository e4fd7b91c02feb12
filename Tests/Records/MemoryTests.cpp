#include "Platform/Files.h"
#include "Records/Memory.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Memory, ShowsItsIndexItsLatestLogAndItsFiles)
{
    const QTemporaryDir home;
    const QString folder = home.filePath("memory");
    EXPECT_TRUE(Memory::section(Agent{.handle = "ada"}, folder).endsWith("\n\n## MEMORY.md\n\n(Empty: nothing saved yet.)"));
    Files::makeFolder(folder + "/deep/.hidden");
    Files::write(folder + "/MEMORY.md", "é" + QByteArray(10'000, 'x'));
    QByteArray log;
    for (int line = 1; line <= 31; ++line)
        log += "line " + QByteArray::number(line) + "\r\n\n";
    Files::write(folder + "/LOG.md", log);
    Files::write(folder + "/a.md", "\n \n## Plans for May \n");
    Files::write(folder + "/b.bin", "\xff\xfe");
    Files::write(folder + "/deep/LOG.md", "");
    Files::write(folder + "/deep/.hidden/c.md", "");
    const QString text = Memory::section(Agent{.handle = "ada"}, folder);
    EXPECT_TRUE(text.contains("xx\n\n[The rest of MEMORY.md is left out: it's too long. Make it shorter.]\n\n## LOG.md (its latest 30 "
                              "lines)\n\nline 2\nline 3\n"));
    EXPECT_TRUE(text.endsWith("line 31\n\n## Other files\n\n- a.md: Plans for May\n- b.bin\n- deep/LOG.md"));
}

TEST(Memory, KnowsItsOwnPlaces)
{
    for (const char *path :
        {"memory/a", "agents/ada/memory/a/b", "projects/site/memory/a", "workspaces/w/memory/a", "workspaces/w/agents/ada/memory/a"})
        EXPECT_TRUE(Memory::holds(QString("/d/") + path, "/d")) << path;
    for (const char *path : {"memory", "agents/ada/memory", "agents/ada/memory.md", "notes/memory/a", "../memory/a"})
        EXPECT_FALSE(Memory::holds(QString("/d/") + path, "/d")) << path;
    EXPECT_EQ(Memory::allowRules("~/m"),
        (QStringList{"Read(" + Files::resolved(QDir::homePath()) + "/m/**)", "Edit(" + Files::resolved(QDir::homePath()) + "/m/**)"}));
}
