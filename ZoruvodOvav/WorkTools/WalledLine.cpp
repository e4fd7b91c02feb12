#include "WorkTools/WalledLine.h"

#include "Formats/PathPattern.h"
#include "Permissions/PlainCommand.h"
#include "Platform/Files.h"
#include "Platform/Programs/Opening.h"
#include "Platform/Task.h"
#include "Platform/ThisProgram.h"
#include "Platform/Trouble.h"

#include <QDirIterator>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTemporaryFile>
#include <cerrno>
#include <cstring>

using namespace std::chrono_literals;

static const QString notOpened = " isn't opened unasked: that could run something.";

static bool isAddress(const QString &thing)
{
    static const QRegularExpression address("^(?:https?|mailto):", QRegularExpression::CaseInsensitiveOption);
    return thing.contains(address);
}

// The programs that the desktop's menu has, as they are called. Not those that it gives something to run, as `python3 timer.py`: they would
// run what is called a picture, too. With each what it says it is for, and the kinds of files that it opens.
static const QHash<QString, QString> &withWindows()
{
    static const QHash<QString, QString> programs = [] {
        constexpr auto lines = QRegularExpression::MultilineOption;
        const QRegularExpression call("^Exec=\"?(?:\\S*/)?([\\w.+-]+)\"?(?: +(?:-\\S*|%\\w))* *$", lines),
            inTerminal("^Terminal=true|^Categories=.*Terminal", lines), about("^(?:Categories|MimeType)=(.*)$", lines);
        QHash<QString, QString> programs;
        for (const QString &place : QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation))
            for (QDirIterator launchers(place, {"*.desktop"}, QDir::Files, QDirIterator::Subdirectories); launchers.hasNext();)
                if (const QString text = Files::textIfReadable(launchers.next()).value_or(""); !text.contains(inTerminal))
                    for (auto found = about.globalMatch(text); found.hasNext();)
                        programs[call.match(text).captured(1)] += found.next().captured(1) + ';';
        return programs;
    }();
    return programs;
}

// They look for a project around each file, begin with the last one, and run the tasks, checks and git settings that they find there,
// which may be an agent's.
static const QSet<QString> projectEditors{"code", "codium", "cursor", "kate", "subl"};

// Whether the program shows it to the user, and can't take it for something to run. Without a thing it only starts.
static bool isShownBy(const QString &program, const QString &thing, const QString &folder)
{
    static const QRegularExpression document("^(?:image|audio|video)/|^application/(?:epub|msword|pdf|rtf|vnd\\.(?:ms-|oasis|openxml))");
    static const QSet<QString> editors{"featherpad", "geany", "gedit", "gnome-text-editor", "kwrite", "mousepad", "pluma", "xed"},
        fileManagers{"caja", "dolphin", "nautilus", "nemo", "pcmanfm", "pcmanfm-qt", "thunar"};
    const QFileInfo file(PathPattern::resolved(thing, folder));
    if (program == "xdg-open")
        return isAddress(thing) ||
            (!thing.isEmpty() && file.exists() && file.suffix() != "code-workspace" && !Opening::runs(file.filePath()));
    const QString about = withWindows().value(program);
    if (projectEditors.contains(program) || (about.contains("Development") && !editors.contains(program)))
        return false;
    const QString kind = QMimeDatabase().mimeTypeForFile(file).name();
    return thing.isEmpty() || isAddress(thing) || (file.exists() && editors.contains(program)) ||
        (file.isDir() && fileManagers.contains(program)) || (kind.contains(document) && about.contains(kind));
}

// `xdg-open`, and those that a line only starts or gives something to show. Editors of projects count, so that the user is asked.
static QStringList openersIn(const QString &line, const QString &folder)
{
    const auto opens = [&](const QString &program, const QString &thing) {
        return projectEditors.contains(program) ? thing.isEmpty() || QFileInfo::exists(PathPattern::resolved(thing, folder))
                                                : withWindows().contains(program) && isShownBy(program, thing, folder);
    };
    QStringList openers;
    for (const ShellCommand &command : ShellSyntax::commands(line).value_or(QList<ShellCommand>()))
        if (const PlainCommand plain(command.text); !plain.words.isEmpty())
            if (const QString &program = plain.words[0].text;
                program == "xdg-open" || (plain.words.size() <= 2 && opens(program, plain.words.value(1).text)))
                openers.append(program);
    openers.removeDuplicates();
    return openers;
}

namespace {

// Starts what a line opens, outside of the wall and while the line runs.
class Outside {
public:
    Outside(const QStringList &openers, const QString &preparation) : openers_(openers), preparation_(preparation)
    {
        asked_.open();
        watching_.emplace([this] {
            while (!hasEnded_) {
                startNew();
                std::this_thread::sleep_for(100ms);
            }
        });
    }

    ~Outside() { hasEnded_ = true; } // also when the line couldn't be run

    // For the shell that runs the line.
    QString functions() const
    {
        QString text;
        for (const QString &opener : openers_)
            text += QString(R"(%1() {
[[ $# = 1 || ( $# = 0 && %1 != xdg-open && /dev/stdin -ef /dev/null ) ]] && type -P %1 >/dev/null || { command %1 "$@"; return; }
[[ -z $1 || $1 == *:* || -e $1 ]] || { echo "%1: file '$1' does not exist"; return 2; }
printf '%s\0' "$PWD" %1 "$1" >>'%2'
}; )")
                        .arg(opener, asked_.fileName());
        return text;
    }

    // When the line has ended. Gives what couldn't be opened.
    QString end()
    {
        hasEnded_ = true;
        watching_->get();
        startNew();
        return trouble_;
    }

private:
    void startNew()
    {
        asked_.seek(read_);
        const QByteArrayList texts = asked_.readAll().split('\0');
        for (qsizetype at = 0; at + 3 < texts.size(); at += 3) {
            read_ += texts[at].size() + texts[at + 1].size() + texts[at + 2].size() + 3;
            trouble_ += troubleWith([&] { start(texts[at], texts[at + 1], QFile::decodeName(texts[at + 2])); });
        }
    }

    // Anything behind the wall may ask for it.
    void start(const QString &folder, const QString &program, const QString &thing)
    {
        const QString file = thing.startsWith("file://") ? QUrl(thing).toLocalFile() : thing;
        if (!openers_.contains(program) || !isShownBy(program, file, folder)) {
            trouble_ += (thing.isEmpty() ? program : thing) + notOpened + '\n';
            return;
        }
        const QString shown = file.isEmpty() || isAddress(file) ? file : PathPattern::resolved(file, folder),
                      call = program + (shown.isEmpty() ? "" : " '" + QString(shown).replace('\'', "'\\''") + '\'');
        // Some programs run what they find in the folder that they are started in.
        const ShellResult result = Wall::around.with(Wall(), [&] {
            return Shell::runBesideUser(
                preparation_ + (program == "xdg-open" ? call : "setsid " + call + " >/dev/null 2>&1 &"), QDir::homePath(), 30s, 2000, {});
        });
        if (result.exitCode != 0)
            trouble_ += result.output;
    }

    const QStringList openers_;
    const QString preparation_;
    QTemporaryFile asked_;
    qint64 read_ = 0;
    QString trouble_;
    std::atomic<bool> hasEnded_ = false;
    std::optional<Task<void>> watching_;
};

}

ShellResult WalledLine::run(const QString &preparation, const QString &line, const QString &folder, std::chrono::milliseconds timeout,
    qint64 outputLimit, const QMap<QString, QString> &environment)
{
    if (!Wall::around.get())
        return Shell::runBesideUser(preparation + line, folder, timeout, outputLimit, environment);
    std::optional<Outside> outside;
    if (const QStringList openers = openersIn(line, folder); !openers.isEmpty())
        outside.emplace(openers, preparation);
    // Login files may miss what is behind the wall, which says nothing of the line. There, `pyenv` would try for a minute to renew its
    // programs, and for a second in the line, which may have installed some. And `ssh` shares no connection, see Resources/walled/ssh.
    constexpr QChar begun(0x1e);
    QMap<QString, QString> values = environment;
    values.insert({{"PYENV_REHASH_TIMEOUT", "-1"}, {"WALLED", ThisProgram::resource("walled")}});
    static const QString start = R"(printf '\036'; PYENV_REHASH_TIMEOUT=0; PATH=$WALLED:$PATH
scp() { command scp -S ssh "$@"; }
sftp() { command sftp -S ssh "$@"; }
)";
    const QString text = start + preparation + (outside ? outside->functions() : "");
    ShellResult result = Shell::runBesideUser(text + line, folder, timeout, outputLimit, values);
    const qsizetype said = result.output.indexOf(begun) + 1;
    result.output.remove(0, said);
    result.totalBytes -= said;
    if (const QString trouble = outside ? outside->end() : ""; !trouble.isEmpty()) {
        result.output += trouble;
        result.exitCode = result.exitCode.value_or(0) ? result.exitCode : 4; // as `xdg-open` ends then
    }
    return result;
}

// What the wall keeps from who would change the file.
static QString limitAt(const Wall &wall, const QString &path)
{
    const QString around = path.section('/', 0, -2);
    if (wall.keeps(path))
        return "reach " + PathPattern::abbreviated(path);
    return wall.fixes(around) ? "make, move or delete files right in " + PathPattern::abbreviated(around) +
            (wall.accessTo(around) == Wall::Access::Writing ? ", only in its folders" : "")
                              : "";
}

QString WalledLine::refused(const Wall &wall, const ShellResult &result, const QStringList &folders, const QStringList &changed)
{
    const QString &output = result.output;
    static const QRegularExpression raising(
        "^(?:doas|ping|pkexec|sudo)\\b.*(?:no new privileges|setuid)|\\bnewuidmap: |^snap-confine (?:has|is)\\b",
        QRegularExpression::MultilineOption);
    if (output.contains(raising))
        return "use sudo and the like";
    if (output.contains(notOpened))
        return "open what could run something";
    // Also in the user's language, and as databases, pictures' programs and TeX word it. The name stands in quotes, is a whole path, or
    // stands before the last colon.
    static const QString noDatabase = "unable to open database";
    static const QRegularExpression denied("permission denied|WriteBlob Failed|can't write on file|" + noDatabase + '|' +
            QRegularExpression::escape(QString::fromLocal8Bit(std::strerror(EACCES))),
        QRegularExpression::CaseInsensitiveOption);
    static const QList<QRegularExpression> names{QRegularExpression("['\"‘“`„]([^'\"’”“]+)['\"’”“]"),
        QRegularExpression("(?:^|[\\s:»«])(/[^\\s:»«]+)"), QRegularExpression("(?:^|: )([^:]+): [^:]*$")};
    for (const QString &line : output.split('\n')) {
        const auto name = std::ranges::find_if(names, [&](const QRegularExpression &name) { return line.contains(name); });
        if (name == names.end() || !line.contains(denied))
            continue;
        QStringList places;
        for (auto found = name->globalMatch(line); found.hasNext();)
            places.prepend(found.next().captured(1)); // a program may tell its own place first
        for (const QString &place : std::as_const(places))
            for (const QString &folder : folders)
                if (const QString limit = limitAt(wall, PathPattern::resolved(place, folder)); !limit.isEmpty())
                    return limit;
    }
    // Few programs say why: `ssh` goes on without the keys and settings that it can't read.
    static const std::pair<QRegularExpression, QString> silent[] = {
        {QRegularExpression("^ssh: Could not resolve|\\(publickey|^Host key verification failed", QRegularExpression::MultilineOption),
            "~/.ssh"},
        {QRegularExpression("^error: gpg failed to sign", QRegularExpression::MultilineOption), "~/.gnupg"},
        {QRegularExpression("fe_sendauth: no password supplied"), "~/.pgpass"},
        {QRegularExpression("Unable to locate credentials|No valid credential sources|CredentialsProviderError"), "~/.aws"},
        {QRegularExpression("efault credentials were not found|not automatically determine credentials"), "~/.config/gcloud"},
        {QRegularExpression("^npm (?:error|ERR!) code (?:E40[134]|ENEEDAUTH)", QRegularExpression::MultilineOption), "~/.npmrc"}};
    for (const auto &[words, place] : silent)
        if (const QString login = PathPattern::resolved(place, "/");
            output.contains(words) && wall.accessTo(login) == Wall::Access::None && wall.keeps(login))
            return "reach " + place;
    // An editor without a screen says nothing at all.
    if (result.exitCode.value_or(0) != 0 && (output.isEmpty() || output.contains(noDatabase)))
        for (const QString &path : changed)
            if (const QString limit = limitAt(wall, path); !limit.isEmpty())
                return limit;
    return {};
}
