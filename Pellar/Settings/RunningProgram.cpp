#include "Settings/RunningProgram.h"

#include "Platform/Text.h"
#include "Platform/Wording.h"
#include "Settings/Quitting.h"
#include "Shared/About.h"

#include <QSystemTrayIcon>

QString RunningProgram::version()
{
    return "Pellar " + About::versionAndBuild();
}

QString RunningProgram::origin()
{
    const QString built = About::built() ? "Built " + Text::partsOfTime(*About::built(), "yMMMMdjmm") + '\n' : QString();
    return built + "Running from " + About::place();
}

QString RunningProgram::staying()
{
    const QString until = QSystemTrayIcon::isSystemTrayAvailable() ? "Pellar stays in the " MENU_BAR " until it's quit."
                                                                   : "Pellar keeps running until it's quit.";
    return until + " Closing its windows doesn't quit it.";
}

void RunningProgram::quit()
{
    Quitting::quitKnowingly();
}

void RunningProgram::restart(bool resetting, Outcome *outcome)
{
    Quitting::restart(resetting, outcome);
}
