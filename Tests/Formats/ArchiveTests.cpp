#include "Failing.h"
#include "Formats/Archive.h"
#include "Formats/Discard.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"

#include <QDir>
#include <QDirIterator>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <archive.h>
#include <archive_entry.h>
#include <fstream>
#include <gtest/gtest.h>
#include <locale.h>

static void write(const QString &path, const QByteArray &contents)
{
    Files::makeFolder(QFileInfo(path).path());
    Files::write(path, contents);
}

// Every file and link below the folder, sorted.
static QStringList below(const QString &folder)
{
    QStringList names;
    QDirIterator files(folder, QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
    while (files.hasNext())
        names.append(QDir(folder).relativeFilePath(files.next()));
    names.sort();
    return names;
}

// Also where the user's language has no letters beyond ASCII.
TEST(Archive, PacksWhatOtherProgramsUnpack)
{
    const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr), usual = uselocale(plain);
    const auto back = qScopeGuard([&] {
        uselocale(usual);
        freelocale(plain);
    });
    const QTemporaryDir root;
    const QString folder = root.filePath("Ann's notes"), zip = root.filePath("new/Ann's notes.zip");
    for (const char *name : {".hidden", "ü/日本.md", ".git/config", "a/.git/kept", "assets/cache/x", "assets/cached", "a/.DS_Store"})
        write(folder + '/' + name, name);
    QFile::link(folder, folder + "/a/loop");
    QFile::link("nowhere", folder + "/a/lost");
    write(folder + "/run.sh", QByteArray(3'000'000, 'x'));
    QFile::setPermissions(folder + "/run.sh", QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);

    for (int time = 0; time < 2; ++time) // the second takes the first one's place
        Archive::zip(folder, zip, {".git", "assets/cache"});
    const ProgramResult tested = Programs::run({.program = "unzip", .arguments = {"-t", zip}});
    EXPECT_TRUE(tested.succeeded()) << tested.output.constData() << tested.errors.constData();

    const QStringList packed{".hidden", "a/.git/kept", "assets/cached", "run.sh", "ü/日本.md"};
    Programs::run({.program = "unzip", .arguments = {"-q", zip, "-d", root.filePath("theirs")}});
    Archive::unpack(zip, root.filePath("ours"), 5'000'000);
    for (const QString &unpacked : {root.filePath("theirs"), root.filePath("ours")}) {
        EXPECT_EQ(below(unpacked), packed);
        EXPECT_EQ(Files::read(unpacked + "/ü/日本.md"), Files::read(folder + "/ü/日本.md"));
        EXPECT_EQ(Files::read(unpacked + "/run.sh"), Files::read(folder + "/run.sh"));
        EXPECT_EQ(QFile::permissions(unpacked + "/run.sh"), QFile::permissions(folder + "/run.sh"));
    }

    EXPECT_NE(failure([&] { Archive::zip(root.filePath("missing"), zip); }), "");
    const QByteArray odd = folder.toUtf8() + "/assets/caf\xe9";
    std::ofstream(odd.constData()).put('x');
    EXPECT_EQ(failure([&] { Archive::zip(folder, zip); }),
        "Packing the zip file failed: “caf\u00e9” has a name that isn't UTF-8. Rename it first.");
    std::remove(odd.constData()); // Qt doesn't see it
    EXPECT_EQ(Programs::run({.program = "unzip", .arguments = {"-t", zip}}).exitCode, 0) << "the old archive is gone";
}

TEST(Archive, NeverUnpacksOutsideOfItsFolder)
{
    const QTemporaryDir root;
    struct Item {
        QByteArray name;
        QByteArray linksTo{};
        bool isHardLink = false;
    };
    const QByteArray outside = root.filePath("outside").toUtf8();
    const QList<Item> items{{"a/b"}, {"../../up"}, {outside + "/absolute"}, {"link", outside}, {"link/through"}, {"a/../../steps"},
        {"twin", "a/b", true}, {"spy", outside + "/secret", true}, {"old/x"}, {"Prüfung"}};
    for (const QString name : {"bad.ZIP", "bad.tar", "bad.TGZ"}) {
        write(outside + "/secret", "secret");
        archive *writer = archive_write_new();
        if (name == "bad.ZIP")
            archive_write_set_format_zip(writer);
        else
            archive_write_set_format_gnutar(writer);
        if (name == "bad.TGZ")
            archive_write_add_filter_gzip(writer);
        archive_write_set_options(writer, "hdrcharset=CP850"); // as old Windows programs write names
        archive_write_open_filename(writer, root.filePath(name).toUtf8());
        for (const Item &item : items) {
            if (item.isHardLink && name == "bad.ZIP")
                continue; // there are none
            archive_entry *entry = archive_entry_new();
            archive_entry_set_pathname(entry, item.name);
            archive_entry_set_mode(entry, (item.linksTo.isEmpty() || item.isHardLink ? AE_IFREG : AE_IFLNK) | 0644);
            if (item.isHardLink)
                archive_entry_set_hardlink(entry, item.linksTo);
            else if (!item.linksTo.isEmpty())
                archive_entry_set_symlink(entry, item.linksTo);
            else
                archive_entry_set_size(entry, 4);
            archive_write_header(writer, entry);
            if (item.linksTo.isEmpty())
                archive_write_data(writer, "text", 4);
            archive_entry_free(entry);
        }
        ASSERT_EQ(archive_write_close(writer), ARCHIVE_OK);
        archive_write_free(writer);

        const QString folder = root.filePath("into " + name);
        Files::makeFolder(folder);
        QFile::link(outside, folder + "/old");
        EXPECT_EQ(failure([&] { Archive::unpack(root.filePath(name), folder, 5'000'000); }), "");
        EXPECT_EQ(below(outside), QStringList{"secret"});
        QStringList expected{"Prüfung", "a/b", "a/steps", "link/through", "old/x", outside.mid(1) + "/absolute", "up"};
        if (name != "bad.ZIP")
            expected.append("twin");
        expected.sort();
        EXPECT_EQ(below(folder), expected) << qPrintable(name);
        EXPECT_EQ(Files::read(folder + "/" + expected.last()), "text");
    }
    EXPECT_EQ(QDir(root.path()).entryList({"up", "steps"}), QStringList());
}

TEST(Archive, SaysWhatItCantUnpack)
{
    const QTemporaryDir root;
    write(root.filePath("in/text"), QByteArray("many words, ").repeated(1000));
    Archive::zip(root.filePath("in"), root.filePath("good.zip"));
    QByteArray bytes = *Files::read(root.filePath("good.zip"));
    write(root.filePath("cut.zip"), bytes.left(bytes.size() - 30));
    bytes[60] = bytes[60] ^ 1;
    write(root.filePath("changed.zip"), bytes);
    write(root.filePath("notes.rar"), "Rar!");
    EXPECT_EQ(failure([&] { Archive::unpack(root.filePath("notes.rar"), root.filePath("out"), 5'000'000); }),
        "notes.rar isn't a zip or tar file.");
    for (const QString name : {"cut.zip", "changed.zip", "missing.tar"}) {
        const QString message = failure([&] { Archive::unpack(root.filePath(name), root.filePath("out"), 5'000'000); });
        EXPECT_TRUE(message.startsWith("Unpacking " + name + " failed: ")) << qPrintable(name + ": " + message);
    }
}

// A small file, as a stranger may send it, fills no disk.
TEST(Archive, EndsWhatGrowsTooLarge)
{
    const QTemporaryDir root;
    write(root.filePath("in/a"), QByteArray(3'000'000, 'x'));
    write(root.filePath("in/b"), QByteArray(3'000'000, 'x'));
    Archive::zip(root.filePath("in"), root.filePath("small.zip"));
    EXPECT_LT(QFileInfo(root.filePath("small.zip")).size(), 100'000);
    EXPECT_EQ(failure([&] { Archive::unpack(root.filePath("small.zip"), root.filePath("out"), 5'000'000); }),
        "Unpacking small.zip failed: It holds more than 5 MB.");
    EXPECT_LE(QFileInfo(root.filePath("out/b")).size(), 2'000'000);
}

TEST(Discard, KeepsInTheTrashWhatItIsAskedTo)
{
    const QTemporaryDir root;
    write(root.filePath("old team/TEAM.md"), "text");
    Discard::item(root.filePath("old team"), true);
    EXPECT_EQ(below(root.path()), QStringList());
    EXPECT_EQ(Files::read(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/old team/TEAM.md"), "text");
}

TEST(Discard, DeletesAFolderButNotWhatItsLinksLeadTo)
{
    const QTemporaryDir root;
    write(root.filePath("kept/file"), "text");
    write(root.filePath("folder/inner/file"), "text");
    QFile::link(root.filePath("kept"), root.filePath("folder/link"));
    Discard::item(root.filePath("folder"), false);
    EXPECT_EQ(below(root.path()), QStringList{"kept/file"});
    EXPECT_THROW(Discard::item(root.filePath("folder"), false), Failure);
}
