#include "Settings/Quitting.h"

#include "AIs/Keys/AppKeys.h"
#include "Account/CloudKeychain.h"
#include "Activity/RoutineHost.h"
#include "Browser/BrowserWindows.h"
#include "Chat/OpenChats.h"
#include "Connectors/MCP/MCP.h"
#include "PellarUpdater/UpdateValidator.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/MainThread.h"
#include "Platform/Preferences.h"
#include "Platform/Task.h"
#include "Platform/Text.h"
#include "Platform/ThisProgram.h"
#include "Platform/Wording.h"

#include <QCoreApplication>
#include <QDir>
#include <QMessageBox>
#include <QProcess>
#include <QPushButton>
#include <QStandardPaths>

static const char request[] = "PELLAR_RESET";

static bool isAtWork()
{
    return RoutineHost::shared().isAtWork() || std::ranges::any_of(OpenChats::shared().all(), &Conversation::isAtWork);
}

// The harmless answer has the keyboard.
static void ask(const QString &title, const QString &words, const QString &action, const std::function<void()> &then)
{
    static QPointer<QMessageBox> box; // one, however often the user says it
    delete box;
    box = new QMessageBox(QMessageBox::Warning, "Pellar", title);
    box->setInformativeText(words);
    const QPushButton *agree = box->addButton(action, QMessageBox::DestructiveRole);
    box->setDefaultButton(box->addButton("Cancel", QMessageBox::RejectRole));
    box->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(box, &QMessageBox::finished, box, [agree, then] {
        if (box->clickedButton() == agree)
            then();
    });
    box->open();
}

// One question for all that would be lost.
static void leave(const QString &title, const QString &action, bool asksForWork, const std::function<void()> &then)
{
    BrowserWindows::shared().findWords([=](const QStringList &pages) {
        QStringList losses;
        if (asksForWork && isAtWork())
            losses.append("Agents are at work. What they do would end with Pellar.");
        if (!pages.isEmpty())
            losses.append("What you wrote in " + Text::andList(pages) + " may be lost.");
        losses.isEmpty() ? then() : ask(title, losses.join(' '), action, then);
    });
}

static void quit(bool asksForWork)
{
    leave("Quit Pellar?", "Quit", asksForWork, [] { QCoreApplication::exit(); });
}

void Quitting::quit()
{
    ::quit(true);
}

void Quitting::quitKnowingly()
{
    ::quit(false);
}

void Quitting::leaveToUpdate(const std::function<void()> &then)
{
    leave("Restart Pellar now?", "Restart", true, then);
}

void Quitting::restart(bool resetting, Outcome *outcome)
{
    static Errand starting; // it goes on when the page that asked for it is left
    const auto work = [program = QCoreApplication::applicationFilePath(), resetting] {
        start(program, resetting);
        MainThread::later([] { QCoreApplication::exit(); });
    };
    leave("Restart Pellar now?", "Restart", false,
        [work, outcome = QPointer(outcome)] { starting = Errand(work, Outcome::await<void>(outcome)); });
}

void Quitting::start(const QString &program, bool resetting)
{
    // It may have been built or installed anew since this one was started, or have lost a package that it needs.
    if (!UpdateValidator::canStart(program))
        throw Failure("Pellar doesn't start any more: its program is damaged or gone, or this " MACHINE
                      " lacks a package that it needs. What runs goes on.");
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(request, resetting ? "1" : "0");
    QProcess process;
    process.setProgram(program);
    process.setProcessEnvironment(environment);
    if (!process.startDetached())
        throw Failure("Pellar couldn't be started again: " + process.errorString() + '.');
}

std::optional<QByteArray> Quitting::takeRequest()
{
    if (!qEnvironmentVariableIsSet(request))
        return {};
    const QByteArray value = qgetenv(request);
    qunsetenv(request);
    return value;
}

static void forget(KeyStore &keys)
{
    try {
        for (const QString &name : keys.names())
            keys.set({}, name);
    } catch (const NoKeyring &) {
        // Then it holds no keys.
    }
}

static void forgetSignIn()
{
    const std::shared_ptr<CloudKeychain> keychain = CloudKeychain::ofThisProgram();
    try {
        keychain->replace({});
    } catch (const CloudFailure &) {
        if (!keychain->isMissing())
            throw Failure("The " KEY_KEEPER " didn't let go of the sign-in to Pellar Cloud.");
    }
}

void Quitting::reset()
{
    forget(*AppKeys::store());
    forgetSignIn();
    const QString data = DataFolder::path(), keyFile = data + "/keys.json";
    for (const Workspace &workspace : Workspaces::discover(data))
        MCP::forgetSecrets(workspace);
    if (QFile::exists(keyFile) && !QFile::remove(keyFile))
        throw Failure("The file of the keys couldn't be deleted: " + keyFile + ".");
    if (QFileInfo::exists(data))
        Files::trash(data);
    if (!QDir().mkpath(data))
        throw Failure("The data folder couldn't be made: " + data + ".");
    Preferences::shared().wipe();
    // What can't be deleted of these hurts nobody.
    for (const QString &kept : {ThisProgram::webFolder(), QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/QtWebEngine"})
        QDir(kept).removeRecursively(); // cookies and what else pages have kept
    for (const char *pictures : {"/PageShots", "/Previews"})
        QDir(ThisProgram::cacheFolder() + pictures).removeRecursively();
}
