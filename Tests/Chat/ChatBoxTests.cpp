#include "Chat/ChatDrop.h"
#include "Screen.h"

#include <QSignalSpy>
#include <QTemporaryDir>

static QString fileAt(const QTemporaryDir &folder, const QString &name)
{
    QFile file(folder.filePath(name));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("some");
    return file.fileName();
}

struct ChatBox : Screen {
    ChatBox() : Screen("Chat/ChatBox", {{"placeholder", "Reply"}, {"canStop", true}, {"dropped", QVariant::fromValue(&dropped)}})
    {
        window.requestActivate();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }
    QString text() { return named("Reply")->property("text").toString(); }

    DroppedFiles dropped;
    QSignalSpy sent{window.rootObject(), SIGNAL(send(QString, QVariant))};
};

TEST(ChatBox, SendsWhatIsTypedOnSeveralLines)
{
    ChatBox box;
    box.type(" \n");
    EXPECT_TRUE(box.sent.isEmpty());
    box.type("onetwo");
    for (int step = 0; step < 3; ++step)
        QTest::keyClick(&box.window, Qt::Key_Left);
    QTest::keyClick(&box.window, Qt::Key_Return, Qt::ShiftModifier);
    EXPECT_TRUE(box.window.rootObject()->property("isStacked").toBool());
    box.type("and \n");
    ASSERT_EQ(box.sent.size(), 1);
    EXPECT_EQ(box.sent[0][0], "one\nand two");
    EXPECT_EQ(box.text(), "");
    EXPECT_FALSE(box.window.rootObject()->property("isStacked").toBool());
}

TEST(ChatBox, SendsFilesAloneAndSaysWhyOneIsRefused)
{
    const QTemporaryDir folder;
    const QString picture = fileAt(folder, "a.png"), paper = fileAt(folder, "b.PDF"), notes = fileAt(folder, "notes.txt");
    ChatBox box;
    box.dropped.take({picture, notes, paper, picture});
    EXPECT_TRUE(box.named("a.png") && box.named("b.PDF") && !box.named("notes.txt"));
    EXPECT_TRUE(box.named(notes + " can't be attached: only images (PNG, JPEG, GIF, WebP) and PDFs can."));
    box.press("Don't attach this");
    box.press("Send (Return)");
    ASSERT_EQ(box.sent.size(), 1);
    EXPECT_EQ(box.sent[0][0], "");
    EXPECT_EQ(box.sent[0][1].value<QStringList>(), QStringList{paper});
}

TEST(ChatBox, KeepsTheDraftWhileATurnRuns)
{
    ChatBox box;
    QSignalSpy stopped(box.window.rootObject(), SIGNAL(stop()));
    box.type("next\n"); // sent
    box.window.rootObject()->setProperty("isBusy", true);
    box.type("later\n");
    box.window.rootObject()->setProperty("returned", "next");
    EXPECT_EQ(box.text(), "later");
    EXPECT_EQ(box.sent.size(), 1);
    box.press("Stop (Ctrl+.)");
    QTest::keyClick(&box.window, Qt::Key_Period, Qt::ControlModifier);
    EXPECT_EQ(stopped.size(), 2);
}
