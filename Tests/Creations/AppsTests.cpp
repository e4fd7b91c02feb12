#include "Creations/Kinds/Apps/Apps.h"
#include "FolderTest.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/ThisProgram.h"
#include "Wait.h"

#include <QDirIterator>
#include <QImage>

class AppsOf : public FolderTest {
protected:
    AppsOf()
    {
        const QString starter = ThisProgram::resource("library/app/starter");
        QDirIterator files(starter, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            const QString file = files.next();
            write(file.mid(starter.size() + 1), *Files::read(file));
        }
    }
    void change(const QString &name, const QByteArray &from, const QByteArray &to) const
    {
        QByteArray text = *Files::read(folder.filePath(name));
        ASSERT_TRUE(text.contains(from));
        write(name, text.replace(from, to));
    }
    QStringList shown(const char *design) const { return Apps::shownProblems(*JsonText::read(design), folder.path()); }
    QStringList used() const { return Apps::usedProblems(folder.path()); }
};

TEST_F(AppsOf, AreDrawnInLightAndDark)
{
    EXPECT_EQ(shown(R"({"screens": [{"name": "counter"}]})"), QStringList());
    const QString file = Apps::pictures(folder.path(), {"counter"}, true, QSize(500, 300)).first().file;
    const QImage light(folder.filePath("screenshots/counter.png")), dark(file);
    EXPECT_EQ(light.size(), QSize(1100, 720));
    EXPECT_EQ(dark.size(), QSize(500, 300));
    EXPECT_GT(light.pixelColor(1, 1).lightness(), 200);
    EXPECT_LT(dark.pixelColor(1, 1).lightness(), 80);
    write("own.png", "Not a picture of a screen");
    EXPECT_THROW(Apps::pictures(folder.path(), {"../own"}, false), Failure);
    EXPECT_TRUE(QFileInfo::exists(folder.filePath("own.png")));
    EXPECT_THROW(Apps::pictures(folder.path(), {"conter"}, false), Failure);
    EXPECT_FALSE(QFileInfo::exists(folder.filePath("data"))); // what an app in use keeps isn't touched
}

TEST_F(AppsOf, AreSentBackWithWhatIsWrongAndWhere)
{
    EXPECT_EQ(shown(R"({"screens": [{"name": "counter"}, {"name": "later"}]})"),
        QStringList{"Samples.js has no sample called “later” (app.json lists that screen). It has: counter."});
    change("App.qml", "text: app.kept.count", "text: app.kept.nothing.there");
    EXPECT_EQ(shown(R"({"screens": [{"name": "counter"}]})"),
        QStringList{"Drawing “counter” failed:\nApp.qml:27: TypeError: Cannot read property 'there' of undefined"});
}

// The window is what the user opens, and no picture shows it.
TEST_F(AppsOf, HaveToStart)
{
    change("App.qml", "signal edited", "");
    change("App.qml", "edited();", "");
    EXPECT_EQ(shown(R"({"screens": [{"name": "counter"}]})"),
        QStringList{"Starting the app failed:\nWindow.qml:40:9: Cannot assign to non-existent property \"onEdited\""});
}

TEST_F(AppsOf, KeepWhatIsPutIntoEachWindow)
{
    write("AppUITests/tst_app.qml", R"(import QtQuick
        import QtTest
        TestCase {
            function button(item) {
                return item.text === "Add one" ? item : Array.from(item.children).map(button).find(found => found);
            }
            function test_windows() {
                const window = Qt.createComponent("../Window.qml"), windows = [window.createObject(null), window.createObject(null)];
                for (const at of [0, 0, 1, 0]) {
                    windows[at].requestActivate();
                    tryVerify(() => windows[at].active);
                    mouseClick(button(windows[at].contentItem));
                }
                const app = button(window.createObject(null).contentItem).parent.parent.parent;
                compare(app.kept.count, 4);
                app.change({last: new Date(0)});
                compare(app.kept.last, "1970-01-01T00:00:00.000Z");
            }
        })");
    EXPECT_EQ(used(), QStringList());
}

TEST_F(AppsOf, AreUsedByTheirTests)
{
    EXPECT_TRUE(used().value(0).contains("still has the starting test"));
    change("AppUITests/tst_app.qml", "test_addingOneCounts", "test_adding");
    EXPECT_EQ(used(), QStringList());
    change("AppUITests/tst_app.qml", "find(\"3\", app)", "find(\"4\", app)");
    EXPECT_EQ(used(),
        QStringList{"The app's tests in AppUITests failed:\n  test_adding failed at tst_app.qml:56: 'verify()' returned FALSE. ()"});
    // The runner passes a test in which only the app's own code failed.
    change("AppUITests/tst_app.qml", "find(\"4\", app)", "true");
    change("App.qml", "function change(changes) {", "function change(changes) { nothing.there;");
    EXPECT_EQ(used(),
        QStringList{"The app's tests in AppUITests failed:\n  test_adding failed at App.qml:15: ReferenceError: nothing is not defined"});
    change("App.qml", "spacing: 24", "spacng: 24");
    EXPECT_EQ(used().first().section('\n', 1, 1), "  App.qml:22: Cannot assign to non-existent property \"spacng\"");
    write("AppUITests/tst_app.qml", "import QtTest\nTestCase {\nname: 'My app'\nfunction test_it() { skip('later'); } }");
    write("AppUITests/tst_more.qml", "import QtTest\nTestCase {\n// function test_more() { }\n}");
    EXPECT_EQ(used(),
        QStringList{
            "The app's tests in AppUITests failed:\n  test_it failed at tst_app.qml:4: later\n  tst_more.qml: none of its tests was "
            "run. Is each a function of its TestCase, and none in a comment?"});
    write("AppUITests/more.qml", "function test_more() {}");
    EXPECT_EQ(used(), QStringList{"AppUITests/more.qml isn't run: the names of files with tests begin with tst_."});
}

TEST_F(AppsOf, HaveADesignThatSaysWhatItLacks)
{
    const std::pair<const char *, QStringList> cases[] = {
        {R"({"name": "Habits", "data": [], "screens": [{"name": "today", "purpose": "a"}]})", {}},
        {"{}",
            {"app.json needs a “name”: the app's name.", "app.json needs “data”: a list of what the app keeps (an empty list, if nothing).",
                "app.json needs “screens”: a list of the app's screens, each with “name”, “title” and “purpose”."}},
        {R"({"name": "a", "data": [{"name": ""}], "screens": [{"name": "today", "purpose": "a"}, {"name": "today", "purpose": "a"}, {"name": "To day"}]})",
            {"app.json: item 1 of “data” needs a “name”.",
                "app.json: item 1 of “data” needs “fields”: a list, each with “name” and “type”.",
                "app.json: two screens are called today.",
                "app.json: screen 3 needs a “name” of lowercase letters, numbers and hyphens (its sample is found by it): today, "
                "habit-detail.",
                "app.json: To day needs a “purpose”: what it's for, in a sentence."}},
    };
    for (const auto &[design, problems] : cases)
        EXPECT_EQ(Apps::designProblems(*JsonText::read(design), "app.json"), problems);
}
