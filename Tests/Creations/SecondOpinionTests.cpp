#include "Creations/SecondOpinion.h"
#include "FolderTest.h"

#include <QImage>

TEST(SecondOpinions, AreReadFromAReply)
{
    const QList<std::pair<QString, QStringList>> replies{
        {"Nothing to flag, but see below", {}},
        {"Nothing to flag.\n- But this", {"But this"}},
        {"1) The total is wrong\r\n• So is the date", {"The total is wrong", "So is the date"}},
        {"The total is wrong.\n So is the date.", {"The total is wrong. So is the date."}},
        {"- 1\n- 2\n- 3\n- 4\n- 5\n- 6", {"1", "2", "3", "4", "5"}},
    };
    for (const auto &[reply, notes] : replies)
        EXPECT_EQ(SecondOpinion::notes(reply), notes) << qPrintable(reply);
}

using SecondOpinionMaterial = FolderTest;

TEST_F(SecondOpinionMaterial, ShowsWhatAStageMadeWithinItsLimits)
{
    QImage picture(2000, 1000, QImage::Format_RGB32);
    picture.fill(Qt::red);
    for (int number = 1; number < 9; ++number) {
        write(QString("made/%1.png").arg(number), "");
        picture.save(folder.filePath(QString("made/%1.png").arg(number)));
    }
    write("made/a.md", QByteArray(20'001, 'a'));
    write("made/b.html", "<img src='data:image/png;base64,AAAA'>");
    write("made/server.py", "import os");
    write("made/start", "#!/bin/sh");
    write("made/__pycache__/server.pyc", "cached");
    write("made/sound.mp3", QByteArray("\x00\xff", 2));
    write("DIRECTION.md", "Plain and warm");
    const Blueprint blueprint{.name = "site", .description = "Makes sites"};
    const Blueprint::Stage stage{.name = "draft", .produces = {"made", "made/a.md", "gone"}, .instructions = "Draft it."};
    const Creation creation{.title = "Shop", .folder = folder.path()};
    const SecondOpinion::Material material = SecondOpinion::material(stage, creation, blueprint, {"Too long"});
    EXPECT_EQ(
        SecondOpinion::leftOut(stage, creation), QStringList({"made/7.png", "made/8.png", "made/a.md", "made/b.html", "made/sound.mp3"}));
    EXPECT_EQ(material.pictures.size(), 6);
    EXPECT_EQ(QImage::fromData(material.pictures[0].data).size(), QSize(1024, 512));
    EXPECT_TRUE(
        material.text.startsWith("# The work\n\n“Shop”, made with the site blueprint: Makes sites\n\n# The stage to give an opinion "
                                 "on: draft\n\nWhat the model that did the work was told:\n\nDraft it.\n\n# The direction the "
                                 "person agreed to (DIRECTION.md)\n\nPlain and warm\n\n# What was made\n\n## made/1.png\n\nPicture 1"));
    EXPECT_EQ(material.text.count("\n… (cut here)\n```"), 1);
    EXPECT_TRUE(material.text.contains("## made/server.py\n\n```\nimport os\n```\n\n## made/start\n\n```\n#!/bin/sh\n```"));
    EXPECT_FALSE(material.text.contains("pycache"));
    EXPECT_TRUE(material.text.contains(
        "Also made, not shown here: made/7.png, made/8.png, made/b.html, made/sound.mp3.\n\n# Your notes on the version "
        "before this one\n\n- Too long\n\nThe work has been changed since."))
        << qPrintable(material.text.right(600));
}
