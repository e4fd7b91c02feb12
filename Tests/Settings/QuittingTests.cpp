#include "Chat/Chats.h"
#include "Failing.h"
#include "FolderTest.h"
#include "Settings/Quitting.h"
#include "Wait.h"

#include <QMessageBox>
#include <QPushButton>

class QuittingTest : public FolderTest {
protected:
    // A program of which `check` says whether it can start. Started, it notes what it is asked for.
    QString program(const QByteArray &check) const
    {
        const QString file = folder.filePath("program");
        write("program", "#!/bin/sh\n[ \"$1\" = --check ] && " + check + "\nprintf \"$PELLAR_RESET\" >" + file.toUtf8() + ".started\n");
        QFile::setPermissions(file, QFile::permissions(file) | QFile::ExeOwner);
        return file;
    }
    QByteArray started() const
    {
        QFile file(folder.filePath("program.started"));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
};

TEST_F(QuittingTest, StartsOnlyWhatCanRun)
{
    EXPECT_NE(failure([&] { Quitting::start(folder.filePath("gone"), false); }), "");
    EXPECT_NE(failure([&] { Quitting::start(program("exit 127"), false); }), "");
    EXPECT_EQ(failure([&] { Quitting::start(program("exit 0"), true); }), "");
    EXPECT_TRUE(eventually([&] { return !started().isEmpty(); }));
    EXPECT_EQ(started(), "1");
}

class Leaving : public Chats { };

TEST_F(Leaving, AsksBeforeItEndsWhatAgentsAreAt)
{
    int times = 0;
    const auto leave = [&] { Quitting::leaveToUpdate([&] { ++times; }); };
    leave();
    EXPECT_TRUE(eventually([&] { return times == 1; }));

    const auto busy = chat();
    busy->send("slow");
    for (const char *answer : {"Cancel", "Restart"}) {
        leave();
        QMessageBox *question = nullptr;
        ASSERT_TRUE(eventually([&] { return (question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())); }));
        EXPECT_EQ(question->defaultButton()->text(), "Cancel");
        EXPECT_EQ(times, 1);
        for (QAbstractButton *button : question->buttons())
            if (button->text() == answer)
                button->click();
    }
    EXPECT_TRUE(eventually([&] { return times == 2; }));
    busy->stop();
    EXPECT_TRUE(rests(*busy));
}
