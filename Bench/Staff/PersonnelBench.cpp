#include "Pairs.h"
#include "Providers/Local.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionStore.h"
#include "Staff/Personnel.h"
#include "Themes/Surroundings.h"

#include <QQuickView>
#include <QTemporaryDir>
#include <QTest>
#include <benchmark/benchmark.h>

// A window's staff: Ada, with whom so many chats are saved, and Bob.
struct BenchedStaff {
    explicit BenchedStaff(int chats)
    {
        Workspaces::within(workspace, [&] {
            for (const char *handle : {"ada", "bob"})
                Agents::create({.name = handle, .handle = handle, .brain = Local::placeholder()}, Agents::folder());
            const QDateTime now = QDateTime::currentDateTimeUtc();
            const SessionStore store;
            Files::makeFolder(store.folder);
            for (int chat = 0; chat < chats; ++chat)
                store.save({.info = {.id = "chat-" + QString::number(chat),
                                .title = "A thread about something",
                                .agent = "ada",
                                .providerName = "local",
                                .model = "placeholder",
                                .created = now,
                                .updated = now.addSecs(-chat)}});
        });
        personnel = std::make_unique<Personnel>(workspace);
        (void)QTest::qWaitFor([&] { return personnel->agents()->isRead(); });
        view.setResizeMode(QQuickView::SizeRootObjectToView);
        view.setInitialProperties({{"personnel", QVariant::fromValue(personnel.get())}});
        view.setSource(QUrl("qrc:/Pellar/Staff/PersonnelView.qml"));
        view.resize(610, 650);
        view.show();
        (void)QTest::qWaitForWindowExposed(&view);
    }
    void choose(const char *agent)
    {
        personnel->toggleAgent(agent);
        QCoreApplication::processEvents();
        benchmark::DoNotOptimize(view.grabWindow());
    }

    const QTemporaryDir folder;
    const Workspace workspace{.handle = "bench", .name = "Bench", .folder = folder.path()};
    std::unique_ptr<Personnel> personnel;
    ViewEngine engine;
    QQuickView view{&engine, nullptr};
};

// From choosing an agent to the first picture of its page.
static void openAgent(benchmark::State &state, const QString &tab)
{
    BenchedStaff staff(state.range());
    staff.choose("ada");
    staff.personnel->tabs()->show(tab);
    for (auto _ : state) {
        state.PauseTiming();
        staff.choose("bob");
        QTest::qWait(300); // until nothing is read any more
        state.ResumeTiming();
        staff.choose("ada");
    }
}
BENCHMARK_CAPTURE(openAgent, MainChat, ChatTabs::mainID())->Arg(10)->Arg(1000)->Iterations(9)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openAgent, Profile, QString())->Arg(10)->Arg(1000)->Iterations(9)->Unit(benchmark::kMillisecond);
static const Pair mainChat(
    "An agent's main chat beside 1,000 saved ones, to beside 10", "openAgent/MainChat/1000", "openAgent/MainChat/10", 1.5);
static const Pair profile("Its profile, to the same", "openAgent/Profile/1000", "openAgent/Profile/10", 1.5);
