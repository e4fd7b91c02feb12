#include "App/MainPages.h"

#include "AIs/ChosenModel.h"
#include "Account/CloudAccount.h"

MainPages::MainPages()
{
    set_page(all().first());
}

const QStringList &MainPages::all()
{
    static const QStringList pages{
        "qrc:/Pellar/App/LaunchView.qml", "qrc:/Pellar/AIs/AISetupView.qml", "qrc:/Pellar/Window/WorkspaceView.qml"};
    return pages;
}

void MainPages::goOn()
{
    const bool choosesAI = page() == all().first() && !ChosenModel::isChosen() && !CloudAccount::shared().isExpected();
    set_page(choosesAI ? all()[1] : all().last());
    set_isLast(!choosesAI);
}
