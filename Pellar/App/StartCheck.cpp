#include "App/StartCheck.h"

#include "App/MainPages.h"
#include "Platform/ThisProgram.h"
#include "Themes/Surroundings.h"

#include <QApplication>
#include <QQmlComponent>
#include <QQuickWindow>

static bool canRead(QQmlEngine &engine, const QString &view)
{
    const QQmlComponent component(&engine, QUrl(view));
    if (!component.isReady())
        qWarning("%s", qPrintable(component.errorString()));
    return component.isReady();
}

int StartCheck::run(int count, char **words)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QML_DISABLE_DISK_CACHE", "1");
    QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
    const QApplication application(count, words);
    ViewEngine engine;
    const bool isGood = std::ranges::all_of(
        QStringList("qrc:/Pellar/App/MainView.qml") + MainPages::all(), [&engine](const QString &view) { return canRead(engine, view); });
    ThisProgram::end(isGood ? 0 : 1);
}
