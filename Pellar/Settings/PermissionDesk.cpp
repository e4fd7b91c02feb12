#include "Settings/PermissionDesk.h"

#include "Formats/PathPattern.h"
#include "Platform/Programs/Sandbox.h"
#include "Shared/FileDialog.h"

using List = PermissionSettings::List;

PermissionDesk::PermissionDesk(QObject *parent) : QObject(parent)
{
    trying_ = Errand([] { return Sandbox().command("true", "/").arguments.contains("bwrap"); },
        [this](std::future<bool> hasSandbox) { troubleWith([&] { set_lacksSandbox(!hasSandbox.get()); }); });
}

void PermissionDesk::setWorkspace(const Workspace &workspace)
{
    workspace_ = workspace;
    set_isRead(false);
    refresh();
}

void PermissionDesk::refresh()
{
    reading_ = Errand([workspace = workspace_] { return PermissionSettings::of(workspace); },
        [this](std::future<PermissionSettings> read) {
            set_trouble(troubleWith([&] {
                settings_ = read.get();
                set_isRead(true);
                emit settingsChanged();
            }));
        });
}

QVariantMap PermissionDesk::rules() const
{
    return {{"allow", settings_.allow}, {"ask", settings_.ask}, {"deny", settings_.deny}};
}

QVariantMap PermissionDesk::builtIn() const
{
    return {{"allow", settings_.builtInRules(List::Allow)}, {"ask", settings_.builtIn.askFirst + settings_.builtInRules(List::Ask)},
        {"deny", settings_.builtInRules(List::Deny)}};
}

QString PermissionDesk::ownFolder() const
{
    return PathPattern::abbreviated(settings_.ownFolder);
}

bool PermissionDesk::needsConfirming(const QString &mode) const
{
    return mode == nameOf(PermissionMode::Bypass) && !(isRead() && settings_.mode == PermissionMode::Bypass);
}

void PermissionDesk::change(const std::function<void()> &work, Outcome *outcome)
{
    errands_.start(work, [this, told = Outcome::await<void>(outcome)](std::future<void> done) {
        refresh();
        told(std::move(done));
    });
}

void PermissionDesk::setMode(const QString &mode, Outcome *outcome)
{
    if (const auto wanted = valueNamed<PermissionMode>(mode))
        change([=, workspace = workspace_] { PermissionSettings::setMode(*wanted, workspace); }, outcome);
}

void PermissionDesk::addRule(const QString &rule, const QString &list, Outcome *outcome)
{
    if (const auto wanted = valueNamed<List>(list))
        change([=, workspace = workspace_] { PermissionSettings::addRule(rule, *wanted, workspace); }, outcome);
}

void PermissionDesk::removeRule(const QString &rule, const QString &list, Outcome *outcome)
{
    if (const auto wanted = valueNamed<List>(list))
        change([=, workspace = workspace_] { PermissionSettings::removeRule(rule, *wanted, workspace); }, outcome);
}

void PermissionDesk::addFolder(const QString &folder, Outcome *outcome)
{
    change([=, workspace = workspace_] { PermissionSettings::addFolder(folder, workspace); }, outcome);
}

void PermissionDesk::chooseFolder(QQuickItem *view, Outcome *outcome)
{
    QFileDialog *const dialog = FileDialog::over(view, this, "A folder agents in this workspace can work in without asking.");
    dialog->setFileMode(QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    dialog->setLabelText(QFileDialog::Accept, "Add");
    connect(dialog, &QFileDialog::fileSelected, this,
        [this, waiting = QPointer(outcome)](const QString &folder) { addFolder(folder, waiting); });
    dialog->open();
}

void PermissionDesk::removeFolder(const QString &folder, Outcome *outcome)
{
    change([=, workspace = workspace_] { PermissionSettings::removeFolder(folder, workspace); }, outcome);
}
