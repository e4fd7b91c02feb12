#include "AIs/Keys/AppKeys.h"
#include "Activity/SampleRoutines.h"
#include "Chat/SampleChat.h"
#include "Home.h"
#include "Library/SampleBundle.h"
#include "LocalServer.h"
#include "Made/SampleMade.h"
#include "Manager/ManagerPlace.h"
#include "Manager/SampleOffice.h"
#include "Platform/Preferences.h"
#include "Themes/Fonts.h"
#include "Themes/Surroundings.h"
#include "Themes/ThemeChoice.h"
#include "Web/OffscreenPage.h"

#include <QApplication>
#include <QQmlContext>
#include <QQuickView>
#include <QTest>

// What a provider lists.
static const char models[] = R"({"data":[
    {"id":"grand-4","display_name":"Grand 4","created_at":"2026-09-02T00:00:00Z","max_input_tokens":1000000},
    {"id":"quick-4","display_name":"Quick 4","created_at":"2026-06-11T00:00:00Z","max_input_tokens":200000},
    {"id":"grand-3-20250301","display_name":"Grand 3","created_at":"2025-03-01T00:00:00Z","max_input_tokens":200000},
    {"id":"quick-3","display_name":"quick-3","created_at":"2025-01-20T00:00:00Z"}]})";

// Writes a picture of each page, or of the one that is named, in each theme into the folder that is given.
int main(int count, char **words)
{
    if (count < 2)
        qFatal("gallery FOLDER [PAGE]");
    const Home home;
    qputenv("PELLAR_NO_KEYS", "1"); // on the disk
    OffscreenPage::prepareEngine();
    QApplication application(count, words);
    const LocalServer vendor([](const auto &, auto &client) { client.reply(200, models); });
    Preferences::shared().set("address.anthropic", vendor.origin());
    AppKeys::store()->set("sk-ant-0123456789012345678901234567890", "Anthropic");
    Fonts::use();
    const QDir folder(words[1]);
    folder.mkpath(".");
    ViewEngine engine;
    ChatLines lines;
    lines.show(SampleChat::lines());
    engine.rootContext()->setContextProperty("chat", SampleChat::properties(lines));
    const SampleBundle bundle;
    BundleReader front({.bundle = bundle.bundle}, bundle.workspace), document({.bundle = bundle.bundle}, bundle.workspace),
        found({.bundle = bundle.bundle, .projectName = "Spring"}, bundle.workspace);
    document.show("colours");
    found.show("missing");
    found.setWords("words");
    engine.rootContext()->setContextProperty("bundle",
        QVariantMap{
            {"front", QVariant::fromValue(&front)}, {"document", QVariant::fromValue(&document)}, {"found", QVariant::fromValue(&found)}});
    engine.rootContext()->setContextProperty("studio", QVariant::fromValue(bundle.workspace));
    const SampleMade made;
    engine.rootContext()->setContextProperty("things", made.properties());
    const SampleRoutines routines;
    engine.rootContext()->setContextProperty("activeChats", routines.chats.get());
    const Workspace office = Workspaces::create("Office", "office", "", "", DataFolder::path());
    SampleOffice::fill(office);
    ManagerPlace chart(office), flow(office), spending(office);
    flow.chooseSection("operations");
    spending.chooseSection("reports");
    spending.chooseTab("reports.Spending");
    for (ManagerPlace *place : {&chart, &flow, &spending})
        place->desk()->refresh();
    engine.rootContext()->setContextProperty(
        "managers", QVariantList{QVariant::fromValue(&chart), QVariant::fromValue(&flow), QVariant::fromValue(&spending)});
    for (const QFileInfo &page : QDir(":/Gallery").entryInfoList({count > 2 ? words[2] + QString(".qml") : "*"})) {
        QQuickView window(&engine, nullptr);
        window.setSource(QUrl("qrc" + page.filePath()));
        window.show();
        QTest::qWait(700);
        if (page.baseName() == "Made" || page.baseName() == "Previews")
            QTest::qWait(8000); // pictures of films and pages take their time
        for (const Theme &theme : Theme::all()) {
            ThemeChoice::shared().setName(theme.name);
            QTest::qWait(700); // until the background is painted and nothing moves any more
            if (!window.grabWindow().save(folder.filePath(page.baseName() + ' ' + theme.name + ".png")))
                qFatal("no picture could be written into %s", qPrintable(folder.path()));
        }
    }
}
