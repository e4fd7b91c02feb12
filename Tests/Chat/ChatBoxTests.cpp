#include "Chat/Composer/ChatDraft.h"
#include "Chat/Composer/SlashCommands.h"
#include "Platform/Files.h"
#include "Screen.h"

#include <QClipboard>
#include <QMimeData>
#include <QQmlContext>
#include <QQmlExpression>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <semaphore>

static QString fileAt(const QTemporaryDir &folder, const QString &name)
{
    Files::write(folder.filePath(name), "some");
    return folder.filePath(name);
}

struct ChatBox {
    ChatBox()
    {
        screen.window.requestActivate();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&screen.window));
    }
    QObject *view() { return screen.window.rootObject(); }
    QString text() { return screen.named("Reply")->property("text").toString(); }

    ChatDraft draft;
    Screen screen{"Chat/ChatBox", {{"placeholder", "Reply"}, {"canStop", true}, {"draft", QVariant::fromValue(&draft)}}, {600, 320}};
    QSignalSpy sent{view(), SIGNAL(send(QString, QVariant))};
};

TEST(ChatBox, SendsWhatIsTypedOnSeveralLines)
{
    ChatBox box;
    box.screen.type(" \n");
    EXPECT_TRUE(box.sent.isEmpty());
    box.screen.type("onetwo");
    for (int step = 0; step < 3; ++step)
        QTest::keyClick(&box.screen.window, Qt::Key_Left);
    QTest::keyClick(&box.screen.window, Qt::Key_Return, Qt::ShiftModifier);
    EXPECT_TRUE(box.view()->property("isStacked").toBool());
    box.screen.type("and \n");
    ASSERT_EQ(box.sent.size(), 1);
    EXPECT_EQ(box.sent[0][0], "one\nand two");
    EXPECT_EQ(box.text(), "");
    EXPECT_FALSE(box.view()->property("isStacked").toBool());
}

TEST(ChatBox, ScrollsAlongWithTheCaret)
{
    ChatBox box;
    for (int line = 0; line < 12; ++line)
        QTest::keyClick(&box.screen.window, Qt::Key_Return, Qt::ShiftModifier);
    const QQuickItem *area = box.screen.named("Reply"), *field = area->parentItem()->parentItem();
    const double caret = area->property("cursorRectangle").toRectF().bottom();
    EXPECT_EQ(caret, field->property("contentY").toDouble() + field->height());
}

TEST(ChatBox, SendsFilesAloneAndSaysWhyOneIsRefused)
{
    const QTemporaryDir folder;
    const QString picture = fileAt(folder, "a.png"), paper = fileAt(folder, "b.PDF"), notes = fileAt(folder, "notes.txt");
    ChatBox box;
    box.draft.attached()->attach({picture, notes, paper, picture});
    EXPECT_TRUE(box.screen.named("a.png") && box.screen.named("b.PDF") && !box.screen.named("notes.txt"));
    EXPECT_TRUE(box.screen.named(notes + " can't be attached: only images (PNG, JPEG, GIF, WebP) and PDFs can."));
    box.screen.press("Don't attach this");
    box.screen.press("Send (Return)");
    ASSERT_EQ(box.sent.size(), 1);
    EXPECT_EQ(box.sent[0][0], "");
    EXPECT_EQ(box.sent[0][1].value<QStringList>(), QStringList{paper});
}

TEST(ChatBox, KeepsTheKeyboardWhenAFileIsTakenBack)
{
    const QTemporaryDir folder;
    ChatBox box;
    box.draft.attached()->attach({fileAt(folder, "a.png"), fileAt(folder, "b.png")});
    box.screen.named("Don't attach this")->forceActiveFocus(Qt::TabFocusReason);
    box.screen.type("\nb");
    EXPECT_FALSE(box.screen.named("a.png"));
    EXPECT_EQ(box.text(), "b");
}

TEST(ChatBox, GoesOnBehindWhatWasBegunEarlier)
{
    ChatDraft draft;
    draft.setText("Half a ");
    Screen screen{"Chat/ChatBox", {{"placeholder", "Reply"}, {"draft", QVariant::fromValue(&draft)}}};
    screen.named("Reply")->forceActiveFocus();
    screen.type("word");
    EXPECT_EQ(draft.text(), "Half a word");
}

TEST(ChatBox, KeepsTheDraftWhileATurnRuns)
{
    ChatBox box;
    QSignalSpy stopped(box.view(), SIGNAL(stop()));
    box.screen.type("next\n"); // sent
    box.view()->setProperty("isBusy", true);
    box.screen.type("later\n");
    box.draft.giveBack({.text = "next"});
    EXPECT_EQ(box.text(), "next\n\nlater");
    EXPECT_EQ(box.sent.size(), 1);
    box.screen.press("Stop (Ctrl+.)");
    QTest::keyClick(&box.screen.window, Qt::Key_Period, Qt::ControlModifier);
    EXPECT_EQ(stopped.size(), 2);

    QQmlExpression(qmlContext(box.view()), box.view(), "stop.connect(() => isBusy = false)").evaluate();
    const QQuickItem *button = box.screen.named("Stop (Ctrl+.)");
    QTest::mouseDClick(&box.screen.window, Qt::LeftButton, {}, button->mapToScene(button->boundingRect().center()).toPoint());
    EXPECT_EQ(stopped.size(), 3);
    EXPECT_EQ(box.sent.size(), 1);
}

TEST(ChatBox, SendsNothingWhileAnInputMethodComposes)
{
    ChatBox box;
    box.screen.type("one ");
    QInputMethodEvent composing("ni", {}), done;
    done.setCommitString("two");
    QGuiApplication::sendEvent(box.screen.window.activeFocusItem(), &composing);
    box.screen.type("\n");
    EXPECT_TRUE(box.sent.isEmpty());
    QGuiApplication::sendEvent(box.screen.window.activeFocusItem(), &done);
    box.screen.type("\n");
    ASSERT_EQ(box.sent.size(), 1);
    EXPECT_EQ(box.sent[0][0], "one two");
}

TEST(ChatBox, CompletesACommandBeforeItSendsIt)
{
    ChatBox box;
    const auto asked = std::make_shared<std::atomic<int>>(0); // the last answer may come when the test is over
    SlashCommands commands([asked]() -> QList<SlashItem> {
        ++*asked;
        return {{.name = "breakout", .detail = "Move this to a thread", .hint = "Its topic"}, {.name = "review", .kind = SlashItem::Skill}};
    });
    box.view()->setProperty("commands", QVariant::fromValue(&commands));

    box.screen.type("/");
    EXPECT_TRUE(eventually([&] { return box.screen.named("review") && box.screen.named("/breakout <its topic>"); }));
    QTest::keyClick(&box.screen.window, Qt::Key_Up); // from the first to the last
    box.screen.type("\n");
    EXPECT_EQ(box.text(), "/review ");
    EXPECT_EQ(*asked, 1);
    box.screen.type("this\n");
    ASSERT_EQ(box.sent.size(), 1);
    EXPECT_EQ(box.sent[0][0], "/review this");

    box.screen.type("/br");
    QTest::keyClick(&box.screen.window, Qt::Key_Escape);
    box.screen.type("\n");
    ASSERT_EQ(box.sent.size(), 2);
    EXPECT_EQ(box.sent[1][0], "/br");
    box.screen.type("/br\t");
    EXPECT_EQ(box.text(), "/breakout ");
}

// What a message that is written in the large form is as Markdown.
struct LargeForm : ChatBox {
    explicit LargeForm(const QString &text)
    {
        view()->setProperty("room", 300);
        draft.setText(text);
        screen.press("Make the box large, to type more");
    }
    void key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(&screen.window, key, modifiers); }
    // Both forms go by the same name, and the large one is there until it has faded.
    void expectSmall(const QString &text)
    {
        EXPECT_TRUE(eventually([&] { return this->text() == text; })) << qPrintable(this->text());
    }
    QString sending()
    {
        key(Qt::Key_Return, Qt::ControlModifier);
        EXPECT_EQ(sent.size(), 1);
        return sent.value(0).value(0).toString();
    }
};

TEST(ChatBox, WritesWithFormatsInItsLargeForm)
{
    LargeForm box("## Plan");
    box.screen.type("s\nBuy ");
    box.key(Qt::Key_B, Qt::ControlModifier);
    box.screen.type("milk");
    box.key(Qt::Key_B, Qt::ControlModifier);
    box.screen.type(" now\n");
    box.screen.press("Numbered list");
    box.screen.type("one\ntwo\n\nend");
    EXPECT_EQ(box.sending(), "## Plans\nBuy **milk** now\n1. one\n2. two\nend");
    EXPECT_FALSE(box.view()->property("expansion").toBool());
    EXPECT_EQ(box.text(), "");
}

TEST(ChatBox, FormatsWhatIsSelectedAndTakesItBack)
{
    LargeForm box("**bold** plain\n- item\n## Title");
    box.key(Qt::Key_A, Qt::ControlModifier);
    box.screen.press("Bold (Ctrl+B)"); // it begins bold: all of it loses that
    box.screen.press("Italic (Ctrl+I)");
    box.screen.press("Bulleted list");
    box.key(Qt::Key_Z, Qt::ControlModifier);
    box.screen.press("Heading"); // of the last line alone, where the caret is now
    box.key(Qt::Key_Escape);
    box.expectSmall("*bold plain*\n- *item*\nTitle");
}

TEST(ChatBox, LosesNothingBetweenItsForms)
{
    LargeForm box("a *word*\n- **item**");
    box.key(Qt::Key_A, Qt::ControlModifier);
    box.key(Qt::Key_X, Qt::ControlModifier);
    box.key(Qt::Key_V, Qt::ControlModifier);
    box.key(Qt::Key_V, Qt::ControlModifier);
    box.key(Qt::Key_Z, Qt::ControlModifier);
    box.key(Qt::Key_Escape);
    box.expectSmall("a *word*\n- **item**");

    box.screen.type("!"); // while the large form is still closing
    box.screen.press("Make the box large, to type more");
    box.screen.type("!");
    box.key(Qt::Key_Escape);
    box.expectSmall("a *word*\n- **item**!!");

    box.screen.press("Make the box large, to type more");
    box.key(Qt::Key_A, Qt::ControlModifier);
    box.key(Qt::Key_Delete);
    box.screen.type("yet");
    box.draft.giveBack({.text = "not sent"});
    EXPECT_EQ(box.sending(), "not sent\n\nyet");
}

// As dictated words do.
TEST(ChatBox, KeepsWhatComesWithoutAPause)
{
    LargeForm box("");
    for (int word = 0; word < 10; ++word) {
        box.screen.type("x");
        QTest::qWait(50); // slower than one types, and without a pause
    }
    EXPECT_NE(box.draft.text(), "");
    emit box.draft.due();
    EXPECT_EQ(box.draft.text(), "xxxxxxxxxx");
}

TEST(ChatBox, AttachesAPictureThatIsPasted)
{
    const QTemporaryDir folder;
    const QString picture = fileAt(folder, "tide.png");
    ChatBox box;
    auto *copied = new QMimeData;
    copied->setUrls({QUrl::fromLocalFile(picture)});
    QGuiApplication::clipboard()->setMimeData(copied);
    QTest::keyClick(&box.screen.window, Qt::Key_V, Qt::ControlModifier);
    EXPECT_TRUE(eventually([&] { return box.screen.named("tide.png"); }));
    EXPECT_EQ(box.text(), "");
    QGuiApplication::clipboard()->setText("words");
    QTest::keyClick(&box.screen.window, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(box.text(), "words");
}

TEST(ChatBox, TakesPicturesOutOfWebPages)
{
    ChatBox box;
    QMimeData dragged;
    dragged.setUrls({QUrl("https://example.com/fox.png")});
    QImage picture(2, 2, QImage::Format_RGB32);
    picture.fill(Qt::red);
    dragged.setImageData(picture);
    const QPoint place = box.screen.named("Reply")->mapToScene({5, 5}).toPoint();
    QDragEnterEvent enter(place, Qt::CopyAction, &dragged, Qt::LeftButton, {});
    QDropEvent drop(place, Qt::CopyAction, &dragged, Qt::LeftButton, {});
    QGuiApplication::sendEvent(&box.screen.window, &enter);
    QGuiApplication::sendEvent(&box.screen.window, &drop);
    EXPECT_TRUE(eventually([&] { return box.screen.named("Dropped image.png"); }));
}

TEST(ChatBox, WaitsForFilesThatAreOnTheirWay)
{
    const QTemporaryDir folder;
    const QString picture = fileAt(folder, "tide.png"), notes = fileAt(folder, "notes.txt"), more = fileAt(folder, "more.txt");
    ChatBox box;
    std::binary_semaphore isReady{0};
    const auto bring = [&](const QStringList &files) {
        box.draft.attached()->take([&isReady, files] {
            isReady.acquire();
            return files;
        });
    };
    bring({picture});
    box.screen.type("What is this?\n");
    EXPECT_TRUE(box.sent.isEmpty());
    isReady.release();
    ASSERT_TRUE(eventually([&] { return box.sent.size() == 1; }));
    EXPECT_EQ(box.sent[0][1].value<QStringList>(), QStringList{picture});

    bring({notes, more});
    box.screen.type("And these?\n");
    isReady.release();
    ASSERT_TRUE(eventually([&] { return !box.draft.attached()->isTaking(); }));
    EXPECT_EQ(box.sent.size(), 1); // the user reads first why they don't go along
    const QString trouble = box.draft.attached()->trouble();
    EXPECT_TRUE(trouble.contains(notes) && trouble.contains(more)) << qPrintable(trouble);
    EXPECT_EQ(box.text(), "And these?");
}

// Japanese, say, before it is confirmed.
TEST(ChatBox, KeepsWhatTheInputMethodStillHolds)
{
    for (const bool isLarge : {false, true}) {
        ChatDraft draft;
        {
            Screen screen{"Chat/ChatBox", {{"placeholder", "Reply"}, {"room", 300}, {"draft", QVariant::fromValue(&draft)}}, {600, 320}};
            screen.named("Reply")->forceActiveFocus();
            if (isLarge)
                screen.press("Make the box large, to type more");
            screen.type("ab");
            QInputMethodEvent typed(QString::fromUtf8("\u305f\u3076"), {});
            QCoreApplication::sendEvent(screen.window.activeFocusItem(), &typed);
        }
        EXPECT_EQ(draft.text(), QString::fromUtf8("ab\u305f\u3076")) << isLarge;
    }
}
