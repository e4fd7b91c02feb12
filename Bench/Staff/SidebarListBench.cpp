#include "Pairs.h"
#include "Providers/Local.h"
#include "Staff/Personnel.h"
#include "Themes/Surroundings.h"

#include <QFile>
#include <QQuickView>
#include <QTemporaryDir>
#include <QTest>
#include <benchmark/benchmark.h>
#include <malloc.h>

static const char list[] = R"(
import Pellar.Shared
import Pellar.Staff

SidebarRecords {
    id: records
    required property Personnel personnel
    list: AgentList { personnel: records.personnel }
    delegate: SidebarAgentRow { required property var row; agent: row }
}
)";

// The agents of a workspace in the left sidebar, until their first picture.
static void openAgentList(benchmark::State &state)
{
    // Else most of the time goes into memory that is given back to the system after each opening.
    ::mallopt(M_TRIM_THRESHOLD, 1 << 30);
    ::mallopt(M_MMAP_THRESHOLD, 1 << 30);
    const QTemporaryDir folder;
    const Workspace workspace{.handle = "office", .folder = folder.path()};
    Workspaces::within(workspace, [&] {
        for (int number = 0; number < state.range(); ++number)
            Agents::create({.name = "Ada " + QString::number(number),
                               .handle = "ada-" + QString::number(number),
                               .role = "Researcher",
                               .brain = Local::placeholder()},
                Agents::folder());
    });
    Personnel personnel(workspace);
    personnel.set_agentFilter(Personnel::All);
    personnel.refresh();
    if (!QTest::qWaitFor([&] { return personnel.agents()->agents().size() == state.range(); }, 60000))
        qFatal("the agents weren't read");

    QFile page(folder.filePath("List.qml"));
    if (!page.open(QIODevice::WriteOnly) || page.write(list) < 0)
        qFatal("the list can't be written");
    page.close();
    ViewEngine engine;
    const auto open = [&] {
        QQuickView view(&engine, nullptr);
        view.setResizeMode(QQuickView::SizeRootObjectToView);
        view.setInitialProperties({{"personnel", QVariant::fromValue(&personnel)}});
        view.setSource(QUrl::fromLocalFile(page.fileName()));
        view.resize(270, 700);
        view.show();
        (void)QTest::qWaitForWindowExposed(&view);
        benchmark::DoNotOptimize(view.grabWindow());
    };
    open(); // what is read once
    for (auto _ : state)
        open();
}
BENCHMARK(openAgentList)->Arg(20)->Arg(500)->Iterations(20)->Unit(benchmark::kMillisecond);
static const Pair sidebar("500 agents in the sidebar, to 20", "openAgentList/500", "openAgentList/20", 1.5);
