#include "Failing.h"
#include "PellarUpdater/BundleSignature.h"
#include "PellarUpdater/UpdateValidator.h"
#include "Releases.h"

using SignedBuilds = Releases;

TEST_F(SignedBuilds, LetsOnlyWhatTheDeveloperSignedPass)
{
    const char unsound[] = "The update's signature isn't sound, or isn't the developer's own.";
    const char link[] = "The update has a link that's absolute, broken or leads outside it.";
    const char otherBuild[] = "The update's bundle identifier, version or build isn't what its manifest says.";
    key("stranger");
    const struct {
        const char *sentence;
        std::function<void(const AppBundle &)> change;
        UpdateManifest manifest = Releases::manifest(7);
    } cases[]{
        {"", [](const AppBundle &) {}},
        {unsound, [](const AppBundle &bundle) { Files::write(bundle.path + "/Contents/MacOS/Resources/häuser 1.md", "houses"); }},
        {unsound, [](const AppBundle &bundle) { Files::write(bundle.path + "/Contents/.more", ""); }},
        {unsound, [](const AppBundle &bundle) { QFile::remove(bundle.path + "/Contents/MacOS/Resources/häuser 1.md"); }},
        {unsound,
            [](const AppBundle &bundle) {
                QFile::setPermissions(bundle.path + "/Contents/MacOS/Resources/häuser 1.md", QFile::Permissions(0x7700));
            }},
        {unsound, [](const AppBundle &bundle) { QFile::remove(bundle.signature()); }},
        {unsound, [this](const AppBundle &bundle) { Release::sign(bundle, folder.filePath("stranger.pem")); }},
        {link, [](const AppBundle &bundle) { QFile::link("Info.plist", bundle.path + "/Contents/again"); }},
        {link, [](const AppBundle &bundle) { QFile::link("/etc", bundle.path + "/Contents/etc"); }},
        {"The update is missing its app or its helper.",
            [](const AppBundle &bundle) { QFile::setPermissions(bundle.helper(), QFile::ReadOwner | QFile::WriteOwner); }},
        {"The update isn't newer than the build that's installed.", [](const AppBundle &) {}, Releases::manifest(6)},
        {otherBuild, [](const AppBundle &) {}, Releases::manifest(8)}, // an older build under a higher number
        {"The update needs a newer system (glibc 99.1).", [](const AppBundle &) {}, {.version = "2.3", .build = 7, .minimumOS = "99.1"}},
    };
    int number = 0;
    for (const auto &[sentence, change, manifest] : cases) {
        const AppBundle bundle = build(QString::number(++number), 7);
        change(bundle);
        EXPECT_EQ(failure([&] { UpdateValidator::validate(bundle, manifest, 6); }), sentence) << number;
    }
}

// With the tools of the system, as anybody can check it.
TEST_F(SignedBuilds, SignsATextThatOthersCanMake)
{
    const AppBundle bundle = build("new", 7);
    const QByteArray lines = "cd '" + bundle.path.toUtf8() +
        "'; echo com.pellar.app linux-$(uname -m); find * -type f ! -path Contents/signature | LC_ALL=C sort | while read -r file; do"
        " [ -x \"$file\" ] && echo \"x $(sha256sum < \"$file\" | cut -c 1-64) $file\" || echo \"f $(sha256sum < \"$file\" | cut -c 1-64) "
        "$file\"; done";
    const ProgramResult text = Programs::run({.program = "bash", .arguments = {"-c", QString::fromUtf8(lines)}});
    EXPECT_EQ(text.output, BundleSignature::text(bundle));
    write("text", text.output);
    const ProgramResult result = Programs::run({.program = "openssl",
        .arguments = {"pkeyutl", "-verify", "-inkey", folder.filePath("developer.pem"), "-rawin", "-in", folder.filePath("text"),
            "-sigfile", bundle.signature()}});
    EXPECT_EQ(result.output, "Signature Verified Successfully\n");
}

TEST_F(SignedBuilds, WantsABuildThatStarts)
{
    EXPECT_EQ(failure([&] { UpdateValidator::checkStart(build("good", 7)); }), "");
    for (const QByteArray atCheck : {"exit 127", "kill -9 $$"})
        EXPECT_EQ(failure([&] { UpdateValidator::checkStart(build("bad", 7, atCheck)); }), "The update doesn't start on this computer.");
    EXPECT_FALSE(QFile::exists(folder.filePath("opened")));
}
