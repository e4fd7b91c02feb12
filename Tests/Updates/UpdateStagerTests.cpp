#include "Updates/UpdateStager.h"

#include "Failing.h"
#include "PellarUpdater/BundleSignature.h"
#include "PellarUpdater/Releases.h"

class StagedUpdates : public Releases {
protected:
    StagedUpdates() { Files::makeFolder(state.path); }

    // What comes of an archive that python's zipfile writes, entry by entry.
    QString staged(const QString &entries) const
    {
        const QString archive = folder.filePath("download-1.zip"),
                      script = "import zipfile, sys\narchive = zipfile.ZipFile(sys.argv[1], 'w')\n" + entries;
        QFile::remove(archive);
        EXPECT_TRUE(Programs::run({.program = "python3", .arguments = {"-c", script, archive}}).succeeded());
        UpdateManifest manifest = Releases::manifest(7);
        manifest.sha256 = QString::fromLatin1(BundleSignature::digest(archive)).toUpper();
        return failure([&] { UpdateStager::stage(archive, manifest, 6, state); });
    }
    const UpdateStateDirectory state{folder.filePath("state")};
};

TEST_F(StagedUpdates, TakesNothingFromAnArchiveButTheProgram)
{
    state.commitStagedUpdate(QFileInfo(build("earlier", 6).path).path(), manifest(6));
    const QString unsafe = "The download has a name in it that isn't safe: ";
    for (const char *name :
        {"__MACOSX/a", "Pellar.app/Contents/../../x", "/Pellar.app/a", "Pellar.app/a\\b", "Pellar.app/a\tb", "Pellar.app/\u202Egpj"})
        EXPECT_EQ(staged(QString("archive.writestr('''%1''', '')").arg(QString(name).replace('\\', "\\\\"))), unsafe + name);
    EXPECT_EQ(staged("link = zipfile.ZipInfo('Pellar.app/etc')\nlink.create_system = 3\nlink.external_attr = 0o120777 << "
                     "16\narchive.writestr(link, '/etc')"),
        "The update has a link that's absolute, broken or leads outside it.");
    EXPECT_EQ(staged(""), "The download isn't a ZIP archive that can be read.");
    EXPECT_EQ(
        staged("archive.writestr('Pellar.app/Contents/Resources/a..b', '')"), "“Info.plist” couldn't be read: No such file or directory.");
    write("text.zip", "text");
    UpdateManifest text = manifest(7);
    EXPECT_EQ(failure([&] { UpdateStager::stage(folder.filePath("text.zip"), text, 6, state); }),
        "The download isn't the file its manifest names (its SHA-256 differs).");
    text.sha256 = QString::fromLatin1(BundleSignature::digest(folder.filePath("text.zip")));
    EXPECT_EQ(failure([&] { UpdateStager::stage(folder.filePath("text.zip"), text, 6, state); }),
        "The download isn't a ZIP archive that can be read.");
    EXPECT_EQ(state.stagedUpdate(5), manifest(6)); // the one from before still waits
    EXPECT_EQ(names(state.path), QStringList({"pending.json", "staged"}));
}
