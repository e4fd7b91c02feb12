#include "Formats/UnusualRepository.h"

#include "Formats/Git.h"
#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>
#include <QSet>

bool UnusualRepository::isOrdinary(const QString &name, const QString &value)
{
    constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;
    static const QRegularExpression harmless(
        "^(?:core\\.(?:abbrev|autocrlf|bare|commentchar|compression|eol|filemode|ignorecase|logallrefupdates|precomposeunicode|quotepath|"
        "repositoryformatversion|safecrlf|sparsecheckout(?:cone)?|symlinks|untrackedcache|whitespace)|extensions\\.worktreeconfig|"
        "branch\\..*\\.(?:description|gh-merge-base|github-pr-[\\w-]+|merge|pushremote|rebase|remote|vscode-merge-base)|"
        "remote\\..*\\.(?:fetch|prune|tagopt)|submodule\\.(?:.*\\.)?(?:active|branch|ignore|recurse|url)|"
        "(?:author|committer|user)\\.(?:email|name|signingkey)|(?:commit|tag)\\.gpgsign|(?:advice|color|status)\\..*|"
        "diff\\.(?:algorithm|colormoved|mnemonicprefix|renamelimit|renames)|fetch\\.prune|gc\\.auto|gui\\.(?:geometry|wmstate)|"
        "init\\.defaultbranch|maintenance\\.(?:auto|strategy)|merge\\.(?:conflictstyle|ff)|pull\\.(?:ff|rebase)|"
        "push\\.(?:autosetupremote|default|followtags)|rebase\\.auto(?:squash|stash)|rerere\\.enabled)$",
        anyCase);
    static const QRegularExpression address("^remote\\..*\\.(?:push)?url$", anyCase),
        host("^(?:(?:git|https?|ssh)://|(?:[\\w.-]+@)?[\\w.-]+:(?!:|//))"); // a folder here could have hooks for what it is sent
    return address.match(name).hasMatch() ? host.match(value).hasMatch() : harmless.match(name).hasMatch();
}

static QByteArray contentsOf(const QString &file)
{
    try {
        return Files::read(file).value_or("");
    } catch (const Failure &) {
        return {}; // so git can't read it either
    }
}

static QString textOf(const QString &file)
{
    return QString::fromUtf8(contentsOf(file));
}

// The place that a file names, as seen from its folder. To git, blanks belong to the name.
static QString placeIn(const QString &file, const QString &beginning = {})
{
    static const QRegularExpression end("[\\r\\n]+$");
    const QString text = textOf(file).remove(end);
    return text.isEmpty() || !text.startsWith(beginning) ? "" : QDir(file.section('/', 0, -2)).absoluteFilePath(text.mid(beginning.size()));
}

// What a file of settings has beside those of an ordinary clone, with the files that it includes. A line that isn't understood counts.
static QStringList unusualIn(const QString &file, const QString &folder, int depth = 0)
{
    static const QRegularExpression idle("^[ \\t]*(?:[#;].*)?$"), section("^\\[([\\w.-]+)(?:[ \\t]+\"([^\"\\\\]*)\")?\\][ \\t]*$"),
        entry("^[ \\t]*([A-Za-z][A-Za-z0-9-]*)[ \\t]*(?:=[ \\t]*(|.*[^\\\\]))?$"); // a backslash at its end would join the next line
    static const QRegularExpression including("^include(?:if\\..*)?\\.path$", QRegularExpression::CaseInsensitiveOption),
        remote("^branch\\..*\\.(?:push)?remote$", QRegularExpression::CaseInsensitiveOption);
    const QString place = file.section('/', 0, -2);
    QStringList unusual;
    QString before;
    for (QString line : textOf(file).split('\n')) {
        if (line.endsWith('\r'))
            line.chop(1);
        if (const QRegularExpressionMatch opened = section.match(line); opened.hasMatch()) {
            before = opened.captured(1) + '.' + (opened.captured(2).isNull() ? "" : opened.captured(2) + '.');
            continue;
        }
        const QRegularExpressionMatch found = entry.match(line);
        if (!found.hasMatch()) {
            if (!idle.match(line).hasMatch())
                unusual.append(line.trimmed());
            continue;
        }
        const QString name = before + found.captured(1), value = found.captured(2);
        // A submodule's settings lie elsewhere, and lead back.
        const bool leadsBack = name.toLower() == "core.worktree" && PathPattern::resolved(value, place) == Files::resolved(folder),
                   isFolder = remote.match(name).hasMatch() && value != "." && QFileInfo::exists(folder + '/' + value);
        if (!leadsBack && (isFolder || !UnusualRepository::isOrdinary(name, value)))
            unusual.append(name + " = " + value);
        if (including.match(name).hasMatch() && depth < 10)
            unusual += unusualIn(PathPattern::resolved(QString(value).remove('"'), place), folder, depth + 1);
    }
    return unusual;
}

namespace {

class Look {
public:
    void at(const QString &folder);
    const QList<UnusualRepository> &found() const { return found_; }

private:
    QSet<QString> seen_;
    QList<UnusualRepository> found_;
};

}

// Where a folder's repository has its settings; empty when it has none. A file leads there, as for a submodule, and without working files
// they lie in the folder itself.
static QString settingsOf(const QString &folder)
{
    const QString inside = folder + "/.git";
    if (QFileInfo::exists(inside))
        return QFileInfo(inside).isDir() ? inside : placeIn(inside, "gitdir: ");
    return QFileInfo::exists(folder + "/HEAD") && QFileInfo::exists(folder + "/objects") ? folder : "";
}

void Look::at(const QString &folder)
{
    const QString git = settingsOf(folder);
    if (git.isEmpty() || seen_.contains(folder))
        return;
    seen_.insert(folder);
    // Further working trees share the settings, and go by the first one's name.
    const QString named = placeIn(git + "/commondir"), others = QFileInfo(named).canonicalFilePath(),
                  shared = named.isEmpty() ? git : others;
    UnusualRepository found{.folder = others.endsWith("/.git") ? others.chopped(5) : folder,
        .own = unusualIn(shared + "/config", folder) + unusualIn(git + "/config.worktree", folder)};
    if (!QFileInfo(shared).isDir())
        found.own.append("settings that can't be found"); // git may, as in a folder whose name is no text
    // A rebase that was begun goes on with what is written there.
    static const QRegularExpression running("^\\s*(?:x|exec)\\s.*$", QRegularExpression::MultilineOption);
    for (auto step = running.globalMatch(textOf(git + "/rebase-merge/git-rebase-todo")); step.hasNext();)
        found.own.append(step.next().captured().trimmed());

    // Git looks for changes in each submodule, too.
    static const QByteArray mark("\0\0\xe0\0", 4); // of one in the index
    QStringList submodules;
    if (contentsOf(git + "/index").contains(mark) || !QDir(git).entryList({"sharedindex.*"}).isEmpty())
        try {
            submodules = Git::submodules(folder);
        } catch (const Failure &failure) {
            found.own.append(failure.message());
        }

    QCryptographicHash state(QCryptographicHash::Sha256);
    static const QRegularExpression elsewhere("^core\\.hookspath = (.*)$", QRegularExpression::CaseInsensitiveOption);
    QFileInfoList hooks = QDir(shared + "/hooks").entryInfoList(QDir::Files | QDir::Hidden | QDir::Executable, QDir::Name);
    for (const QString &setting : std::as_const(found.own)) {
        state.addData(setting.toUtf8() + '\n');
        const QRegularExpressionMatch named = elsewhere.match(setting);
        const QString place = named.hasMatch() ? PathPattern::resolved(named.captured(1).remove('"'), folder) : "";
        for (const QString &each : {place, place.endsWith("/_") ? place.chopped(2) : ""}) // there they only hand over to those around them
            if (!each.isEmpty())
                hooks += QDir(each).entryInfoList(QDir::Files | QDir::Hidden, QDir::Name);
    }
    for (const QFileInfo &hook : std::as_const(hooks))
        if (hook.suffix() != "sample") {
            found.own.append("hooks/" + hook.fileName());
            state.addData(found.own.last().toUtf8() + '\n' + contentsOf(hook.filePath()));
        }
    found.state = state.result().toHex().left(16);
    if (!found.own.isEmpty() && !found_.contains(found))
        found_.append(found);
    for (const QString &name : std::as_const(submodules))
        at(folder + '/' + name);
}

QList<UnusualRepository> UnusualRepository::around(const QStringList &paths)
{
    Look look;
    for (QString path : paths)
        for (; !path.isEmpty(); path.truncate(path.lastIndexOf('/')))
            look.at(path);
    return look.found();
}
