#include "Failing.h"
#include "FolderTest.h"
#include "Settings/Quitting.h"
#include "Wait.h"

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
