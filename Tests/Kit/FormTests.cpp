#include "Screen.h"

#include <QClipboard>
#include <QGuiApplication>

class FormPanel : public testing::Test {
protected:
    Screen screen{SOURCE_FOLDER "/Tests/Kit/Forms.qml", {}, {600, 500}};
    QObject *page = screen.window.rootObject();

    QVariantList heard() { return page->property("heard").value<QJSValue>().toVariant().toList(); }
    void key(Qt::Key key) { QTest::keyClick(&screen.window, key); }
};

TEST_F(FormPanel, HearsEscapeAndReturnFromWithinAField)
{
    screen.press("Name");
    key(Qt::Key_Escape);
    key(Qt::Key_Return);
    EXPECT_EQ(heard(), QVariantList({"cancel below", "act below"}));
    page->setProperty("canAct", false);
    key(Qt::Key_Return);
    EXPECT_EQ(heard().size(), 2);
}

TEST_F(FormPanel, LeavesTheReturnKeyToABoxOfSeveralLines)
{
    screen.press("About");
    screen.type("a\nb");
    EXPECT_EQ(screen.named("About")->property("text"), "a\nb");
    EXPECT_EQ(heard(), QVariantList());
}

TEST_F(FormPanel, LeavesTheKeysToThePanelAboveIt)
{
    screen.press("Name");
    page->setProperty("isSheetOpen", true);
    key(Qt::Key_Escape);
    key(Qt::Key_Return);
    EXPECT_EQ(heard(), QVariantList({"cancel above"}));
    for (int times = 0; times < 5; ++times) {
        key(Qt::Key_Tab);
        QCoreApplication::processEvents();
        const QQuickItem *item = screen.window.activeFocusItem();
        while (item && item->property("title") != "Above")
            item = item->parentItem();
        EXPECT_TRUE(item);
    }
    page->setProperty("isSheetOpen", false);
    EXPECT_TRUE(screen.named("Name")->hasActiveFocus());
}

TEST_F(FormPanel, HasAChooserWhoseListFitsTheWindow)
{
    screen.press("Number");
    QQuickItem *row = nullptr;
    ASSERT_TRUE(QTest::qWaitFor([&] { return (row = screen.named("4")) && row->window()->activeFocusItem()->property("text") == "3"; }));
    QQuickItem *list = row;
    while (!list->inherits("QQuickPopupItem"))
        list = list->parentItem();
    EXPECT_TRUE(QRectF(0, 0, 600, 500).contains(list->mapRectToScene(list->boundingRect())));

    key(Qt::Key_Down);
    key(Qt::Key_Return);
    EXPECT_EQ(heard(), QVariantList({4}));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !screen.named("4"); }));
}

TEST_F(FormPanel, ClosesTheOpenListBeforeItself)
{
    screen.press("Number");
    ASSERT_TRUE(QTest::qWaitFor([&] { return screen.named("4"); }));
    key(Qt::Key_Escape);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !screen.named("4"); }));
    EXPECT_EQ(heard(), QVariantList());
}

TEST(CopyButton, CopiesAndSaysSo)
{
    Screen screen("Kit/CopyButton", {{"words", "a < b"}, {"hasTitle", true}});
    screen.press("Copy");
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "a < b");
    EXPECT_TRUE(screen.named("Copied"));
}
