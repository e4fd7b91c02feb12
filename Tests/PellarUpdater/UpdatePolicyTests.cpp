#include "Failing.h"
#include "PellarUpdater/UpdateManifest.h"
#include "PellarUpdater/UpdatePolicy.h"

#include <gtest/gtest.h>

TEST(UpdatePolicy, TakesUpdatesFromItsServerAlone)
{
    const auto takes = [](const char *host, const char *address) {
        return failure([&] { UpdatePolicy::of("com.pellar.app", host, {}).validateTransport(address); }).isEmpty();
    };
    for (const char *address : {"https://updates.example.org/updates/stable/latest.json", "https://updates.example.org:443/any/place.zip",
             "https://updates.example.org"})
        EXPECT_TRUE(takes("updates.example.org", address)) << address;
    for (const char *address : {"http://updates.example.org/a", "HTTPS://updates.example.org/a", "https://Updates.example.org/a",
             "https://updates.example.org:8443/a", "https://updates.example.org.test/a", "https://user@updates.example.org/a",
             "https://updates.example.org@elsewhere.test/a", "https://updates.example.org\\@elsewhere.test/a",
             "https://updates.example.org/a?b", "https://updates.example.org/a#b", "https://updates.example.org/a\n", "file:///etc/passwd",
             ""})
        EXPECT_FALSE(takes("updates.example.org", address)) << address;
    EXPECT_TRUE(takes("127.0.0.1:8000", "http://127.0.0.1:8000/a"));
    EXPECT_FALSE(takes("127.0.0.1:8000", "http://127.0.0.1:8001/a"));
    EXPECT_FALSE(takes("127.0.0.1.example.org", "http://127.0.0.1.example.org/a"));
    EXPECT_FALSE(takes("", "https://updates.example.org/a"));
}

TEST(UpdateManifest, IsReadWholeOrNotAtAll)
{
    const UpdateManifest manifest{"2.3", 230, "2.36", "https://updates.example.org/a.zip", "ab", "Faster"};
    const auto json = [](const QByteArray &build, const QByteArray &rest) {
        return R"({"version":"2.3","build":)" + build + R"(,"minimumOS":"2.36","url":"https://updates.example.org/a.zip","sha256":"ab")" +
            rest + '}';
    };
    EXPECT_EQ(UpdateManifest::decode(json("230", R"(,"releaseNotes":"Faster","signature":null,"more":1)")), manifest);
    for (const QByteArray &text :
        {json("\"230\"", R"(,"releaseNotes":"")"), json("230", ""), json("230", R"(,"releaseNotes":"","signature":1)"),
            json("230", R"(,"releaseNotes":"")").replace("https://", "https:// "), QByteArray("[]"), QByteArray("<html>")})
        EXPECT_NE(failure([&] { UpdateManifest::decode(text); }), "") << text.constData();
}

TEST(UpdateManifest, NeedsAVersionOfTheSystem)
{
    for (const auto &[text, version] : std::initializer_list<std::pair<const char *, const char *>>{
             {"2.36", "2.36"}, {"2", "2"}, {"2.36.0", "2.36"}, {"2..36", "2.36"}, {"2.36.1.2", ""}, {"2.x", ""}, {"", ""}, {" 2.36", ""}})
        EXPECT_EQ(UpdateManifest{.minimumOS = text}.minimumOSVersion().value_or(QVersionNumber()).toString(), version) << text;
}
