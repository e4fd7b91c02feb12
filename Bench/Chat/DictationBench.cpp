/*
 * Measures how long the message field takes to accept a dictated guess, with a typed letter as the
 * yardstick. One function prepares a real window with ChatBox.qml and a long draft, and its two
 * flags choose the form of the field and the kind of input. The four captures cover each
 * combination, and each Pair compares guess and letter within the same form.
 */
#include "Chat/Composer/ChatDraft.h"
#include "Chat/Dictation/DictatedPlace.h"
#include "Pairs.h"
#include "Themes/Surroundings.h"

#include <QQuickItem>
#include <QQuickView>
#include <QTest>
#include <benchmark/benchmark.h>

// A new guess at what is said, at the end of a message of 20,000 characters, in the small and the large form, and a letter typed there.
static void writeInLongMessage(benchmark::State &state, bool isLarge, bool isGuess)
{
    ChatDraft draft;
    // 29 characters times 690 make 20,010.
    draft.setText(QString("Some words about the garden. ").repeated(690));
    ViewEngine engine;
    QQuickView view(&engine, nullptr);
    view.setResizeMode(QQuickView::SizeRootObjectToView);
    view.setInitialProperties({{"placeholder", "Reply"}, {"room", 500}, {"draft", QVariant::fromValue(&draft)}});
    view.setSource(QUrl("qrc:/Pellar/Chat/ChatBox.qml"));
    view.resize(600, 600);
    view.show();
    // The window must be active before the field is looked up, for the field is found by its
    // focus.
    view.requestActivate();
    (void)QTest::qWaitForWindowActive(&view);
    if (isLarge)
        QMetaObject::invokeMethod(view.rootObject(), "toggleExpanded");
    QTest::qWait(1000);
    // Looked up only after the form was chosen and has settled, so that it is the item which has
    // the focus in that form.
    QQuickItem *area = view.activeFocusItem();
    QTest::keyClick(&view, Qt::Key_End, Qt::ControlModifier);
    DictatedPlace place;
    int count = 0;
    for (auto _ : state) {
        // The two texts alternate, so each guess differs from the one before it and there is
        // always something to replace.
        if (isGuess)
            place.put(area, ++count % 2 == 0 ? "and the trees" : "and the bees", false);
        else
            QTest::keyClick(&view, Qt::Key_A);
        QCoreApplication::processEvents();
    }
}
// 100 letters lengthen the message by only half a percent, so the last iteration still meets
// nearly the same text as the first.
BENCHMARK_CAPTURE(writeInLongMessage, letterInSmall, false, false)->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(writeInLongMessage, guessInSmall, false, true)->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(writeInLongMessage, letterInLarge, true, false)->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(writeInLongMessage, guessInLarge, true, true)->Iterations(100)->Unit(benchmark::kMillisecond);
static const Pair guessInSmall("A guess of a dictation in a long message, to a letter typed there", "writeInLongMessage/guessInSmall",
    "writeInLongMessage/letterInSmall", 2);
static const Pair guessInLarge("The same in the large form", "writeInLongMessage/guessInLarge", "writeInLongMessage/letterInLarge", 2);
