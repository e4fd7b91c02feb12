#include "Permissions/HeldPlaces.h"

#include "Formats/UnusualRepository.h"
#include "Permissions/PlainCommand.h"
#include "Platform/Files.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>
#include <sys/stat.h>

using Access = Wall::Access;
using Matching = PermissionRequest::Matching;

static void hold(Wall &wall, const QString &path, Access access)
{
    const QString place = QFileInfo(path).isSymLink() ? Files::resolved(path) : path;
    wall.places[place] = std::min(access, wall.places.value(place, access));
}

// What has such a name, there already or not. With `isWhole` also what folders hold.
static void holdNamed(Wall &wall, const QString &named, bool isWhole, Access access)
{
    static const QRegularExpression sign("[*?]");
    const QString pattern = PathPattern::resolved(named, "/");
    if (!pattern.contains(sign))
        return hold(wall, pattern, access);
    for (qsizetype at = pattern.indexOf(sign); at >= 0; at = pattern.indexOf(sign, at)) {
        const qsizetype start = pattern.lastIndexOf('/', at), end = pattern.indexOf('/', at);
        for (const QString &folder : PathPattern::found(pattern.left(start)))
            hold(wall, folder + pattern.mid(start, end < 0 ? -1 : end - start), access); // so that nothing of such a name comes there
        at = end < 0 ? pattern.size() : end;
    }
    for (const QString &path : PathPattern::found(pattern))
        if (isWhole || !QFileInfo(path).isDir())
            hold(wall, path, access);
}

bool canHold(const QString &named)
{
    static const QRegularExpression place("^(?:~|/[^/])");
    return named.contains(place) && !(named.endsWith("/**") ? named.chopped(3) : named).contains("**");
}

// All that rules for files name.
static void holdAll(Wall &wall, const QStringList &rules)
{
    for (const auto &[tool, access] : {std::pair{QString("Read"), Access::None}, {"Edit", Access::Reading}}) {
        const QRegularExpression ofPlace('^' + tool + "\\((.*)\\)$");
        QMap<QString, bool> named; // whether with all below it
        for (const QString &rule : rules)
            if (const QString text = ofPlace.match(rule).captured(1); !canHold(text))
                continue;
            else if (text.endsWith("/**"))
                named[text.chopped(3)] = true;
            else
                named.insert(text, named.value(text));
        for (const auto &[name, isWhole] : named.asKeyValueRange())
            holdNamed(wall, name, isWhole, access);
    }
}

// Some keep their settings in a folder of their own, and link to it: ~/.config/nvim leads to ~/dotfiles/nvim.
static void holdLinkedSettings(Wall &wall)
{
    const QString home = Files::resolved(QDir::homePath());
    for (const QFileInfo &entry : QDir(home + "/.config").entryInfoList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot))
        if (const QString place = entry.isSymLink() ? Files::resolved(entry.filePath()) : "";
            Files::isAtOrIn(place, home) && !Files::isAtOrIn(home, place) && !Files::isAtOrIn(place, home + "/.cache"))
            hold(wall, place, Access::Reading);
}

// Programs that the user calls by their names, as in ~/.npm-global/bin. What isn't in a hidden folder may be a project's own.
static void holdPrograms(Wall &wall)
{
    static const QRegularExpression ofUser('^' + QRegularExpression::escape(QDir::homePath()) + "/\\.(?!cache/).*/(?:bin|shims)/?$");
    for (const QString &place : qEnvironmentVariable("PATH").split(':').filter(ofUser))
        if (QFileInfo(place).isDir())
            hold(wall, Files::resolved(place), Access::Reading);
}

// This program itself, with the rules that it brings. Not where people keep all sorts of things, since nothing new could come beside it.
static void holdItself(Wall &wall)
{
    static const QString inside = "/Contents/MacOS";
    const QString folder = Files::resolved(QCoreApplication::applicationDirPath());
    if (!folder.endsWith(".app" + inside))
        return;
    const QString app = folder.chopped(inside.size());
    for (const auto kind : {QStandardPaths::DesktopLocation, QStandardPaths::DocumentsLocation, QStandardPaths::DownloadLocation})
        if (Files::resolved(QStandardPaths::writableLocation(kind)) == app.section('/', 0, -2))
            return;
    hold(wall, app, Access::Reading);
}

static void open(Wall &wall, const QString &path, Access access)
{
    const QString place = PathPattern::resolved(path, "/");
    if (wall.accessTo(place) < access)
        wall.places[place] = access;
}

// A program's own folder, which it couldn't make at its first use.
static void make(const QString &folder)
{
    QDir().mkpath(folder.section('/', 0, -2));
    ::mkdir(QFile::encodeName(folder).constData(), 0700);
}

// What programs need of that which is held, by themselves or with their second word.
struct Login {
    QStringList programs, read, changed;
    QStringList present{}; // changed, too, but never made
    bool isSignature = false; // only for who signs all that is committed
};

// Whether its words choose another program for it to run, which would get its login, too: "ssh -o ProxyCommand=./x".
static bool choosesProgram(const PlainCommand &command)
{
    static const QRegularExpression ofConnection(
        "^(?:-\\w*o)?[\\s\"]*(?i:\\w+(?:command|provider))\\b|^-[46AaCfGgKkMNnqrsTtVvXxYy]*[DFIS]"),
        ofCopy("^(?:--rsh|-[^\\We]*e)(?! ssh(?: -[46CTqx]+| -[ilp] [^\\s-]\\S*)*$)"),
        ofCluster("^(?:--(?:kubeconfig|post-renderer)|kustomize)\\b");
    static const QMap<QString, QRegularExpression> choices{{"helm", ofCluster}, {"kubectl", ofCluster}, {"rsync", ofCopy},
        {"scp", ofConnection}, {"sftp", ofConnection}, {"ssh", ofConnection}};
    const auto choice = choices.constFind(command.words.value(0).text);
    for (qsizetype at = 1; choice != choices.cend() && at < command.words.size(); ++at)
        if ((command.words[at].text + ' ' + command.words.value(at + 1).text).contains(*choice))
            return true;
    return false;
}

static const Login *loginOf(const PlainCommand &command)
{
    static const QList<Login> logins{
        {{"git clone", "git fetch", "git ls-remote", "git pull", "git push", "git remote", "git submodule"},
            {"~/.ssh", "~/.git-credentials", "~/.netrc", "~/.config/gh"}, {}},
        {{"git cherry-pick", "git commit", "git merge", "git rebase", "git revert", "git tag"}, {"~/.ssh"}, {"~/.gnupg"}, {}, true},
        {{"rsync", "scp", "sftp", "ssh"}, {"~/.ssh"}, {}},
        {{"aws"}, {"~/.aws"}, {"~/.aws/cli/cache", "~/.aws/sso/cache"}},
        {{"az"}, {}, {"~/.azure"}},
        {{"cargo install"}, {}, {"~/.cargo/bin", "~/.cargo/git", "~/.cargo/registry"}},
        {{"cargo owner", "cargo publish", "cargo yank"}, {"~/.cargo/credentials.toml"}, {"~/.cargo/git", "~/.cargo/registry"}},
        {{"cargo"}, {}, {"~/.cargo/git", "~/.cargo/registry"}}, // what it builds and tests may be anything
        {{"docker", "podman"}, {"~/.docker/config.json"}, {}},
        {{"gcloud", "gsutil"}, {}, {"~/.config/gcloud"}},
        {{"gh"}, {"~/.config/gh"}, {}},
        {{"go install"}, {}, {"~/go/bin", "~/go/pkg"}},
        {{"go"}, {}, {"~/go/pkg"}},
        {{"gpg"}, {}, {"~/.gnupg"}},
        {{"helm"}, {"~/.kube"}, {"~/.kube/cache"}}, // a chart may show what its links lead to
        {{"kubectl"}, {"~/.kube", "~/.aws", "~/.azure"}, {"~/.kube/cache"}, {"~/.config/gcloud"}}, // a cloud's own login, too
        {{"libreoffice", "soffice"}, {}, {"~/.config/libreoffice"}},
        {{"npm add", "npm audit", "npm ci", "npm i", "npm install", "npm outdated", "npm publish", "npm update", "npm view", "pnpm add",
             "pnpm install", "yarn add", "yarn install"},
            {"~/.npmrc"}, {"~/.npm"}},
        {{"npm", "npx", "pnpm", "yarn"}, {}, {"~/.npm"}}, // a project's scripts
        {{"pip install", "pip uninstall", "pip3 install", "pip3 uninstall", "pipx install"}, {}, {"~/.local/bin", "~/.local/lib"},
            {"~/.pyenv/shims", "~/.pyenv/versions"}},
        {{"pg_dump", "pg_restore", "psql"}, {"~/.pgpass"}, {}},
        {{"rclone"}, {}, {"~/.config/rclone"}},
        {{"twine"}, {"~/.pypirc"}, {}},
    };
    const QString program = command.words.value(0).text;
    QString whole = program;
    for (qsizetype at = 1; whole == program && at < command.words.size(); ++at)
        if (const QString &word = command.words[at].text; word == "-C")
            ++at;
        else if (!word.startsWith('-'))
            whole += ' ' + word;
    const auto login = std::ranges::find_if(
        logins, [&](const Login &login) { return login.programs.contains(whole) || login.programs.contains(program); });
    const auto signs = [] { return Files::textIfReadable(QDir::homePath() + "/.gitconfig").value_or("").contains("gpgsign"); };
    return login == logins.end() || (login->isSignature && !signs()) || choosesProgram(command) ? nullptr : &*login;
}

// Whether a command can't tell what stands in the login of the one beside it: "cd a && git commit -am b && git push | tail -3".
static bool isBlind(const PlainCommand &command)
{
    static const QSet<QString> silent{"cd", "echo", "exit", "false", "mkdir", "pwd", "sleep", "true"},
        filters{"cat", "head", "sort", "tail", "uniq", "wc"},
        inRepository{"add", "branch", "checkout", "cherry-pick", "commit", "fetch", "log", "merge", "pull", "push", "rebase", "revert",
            "status", "switch", "tag"};
    static const QRegularExpression option("^-[a-z]?\\d*$"), readsFile("^(?:-[A-Za-z]*[Ft]|--(?:fi|path|te))");
    if (std::ranges::any_of(command.files, [](const ShellWord &file) { return file.text != "/dev/null"; }))
        return false;
    if (!command.ran)
        return true;
    QStringList words;
    for (const ShellWord &word : command.words)
        words.append(word.text);
    const QString program = words.value(0);
    if ((program == "head" || program == "tail") && words.value(1) == "-n")
        words.remove(1, std::min<qsizetype>(words.size() - 1, 2));
    return silent.contains(program) || (filters.contains(program) && words.mid(1).filter(option).size() == words.size() - 1) ||
        (program == "git" && inRepository.contains(words.value(1)) && words.mid(2).filter(readsFile).isEmpty());
}

// Whether `podman` only does what its containers do: "podman unshare ./x" and "podman --runtime ./x" run something beside them.
static bool staysInContainers(const PlainCommand &command)
{
    static const QSet<QString> work{"build", "exec", "images", "logs", "ps", "pull", "rm", "rmi", "run", "start", "stop"};
    static const QRegularExpression other(
        "^--(?!(?:all|detach|env|file|follow|force|init|interactive|name|publish|pull|rm|tag|tail|tty|user|userns|volume|workdir)(?:=|$))");
    return work.contains(command.words.value(1).text) &&
        std::ranges::none_of(command.words, [&](const ShellWord &word) { return word.text.contains(other) || command.isUnknown(word); });
}

// Whether it needs more rights than the user's, which nothing gives behind a wall. A rule for it means that.
static bool isRaised(const PlainCommand &command)
{
    static const QRegularExpression raising("^(?:doas|pkexec|su|sudo) ");
    const QString ran = command.ran.value_or("");
    return ran.contains(raising) || (ran.startsWith("podman ") && staysInContainers(command));
}

std::optional<Wall> heldPlaces(const Permissions &permissions, const PermissionRequest &request, const QStringList &adding)
{
    const Permissions::Rules rules = permissions.rules();
    const RulePatterns own = rulePatterns(rules.allow).value(request.tool);
    if (!Wall::canStand() || rules.mode == PermissionMode::Bypass ||
        std::ranges::any_of(own, [](const RulePattern &rule) { return rule.text() == "*"; }))
        return {};

    QList<PlainCommand> commands;
    for (const PermissionRequest::Action &action : request.actions.value_or(QList<PermissionRequest::Action>()))
        if (!action.text.startsWith(UnusualRepository::mark))
            commands.append(PlainCommand(action.text));
    if (std::ranges::any_of(commands, isRaised) &&
        std::ranges::all_of(commands, [](const PlainCommand &command) { return isRaised(command) || isBlind(command); }))
        return {};

    Wall wall;
    if (rules.fence) {
        if (Files::isAtOrIn(rules.fence->own, rules.fence->others()))
            hold(wall, rules.fence->own, Access::Writing);
        hold(wall, rules.fence->others(), Access::None);
    }
    holdAll(wall, rules.ask + rules.userOnly);
    holdLinkedSettings(wall);
    holdPrograms(wall);
    holdItself(wall);
    for (const RulePattern &rule : own + rulePatterns(adding).value(request.tool))
        if (std::ranges::any_of(
                commands, [&](const PlainCommand &command) { return rule.matches(command.ran.value_or(""), request.matching); }))
            for (const NamedFile &file : namedFiles({{rule.text()}}, "/usr")) // where nothing is the user's
                open(wall, PathPattern(file.path).place(), file.mayBeChanged ? Access::Writing : Access::Reading);
    for (const PlainCommand &command : std::as_const(commands))
        if (const Login *login = loginOf(command)) {
            const bool isAlone = std::ranges::all_of(
                commands, [&](const PlainCommand &other) { return isBlind(other) || (loginOf(other) == login && !login->isSignature); });
            const auto give = [&](const QString &place, Access access) {
                if (isAlone || wall.accessTo(PathPattern::resolved(place, "/")) != Access::None)
                    open(wall, place, access);
            };
            for (const QString &place : login->read)
                give(place, Access::Reading);
            for (const QString &place : login->changed) {
                make(PathPattern::resolved(place, "/"));
                give(place, Access::Writing);
            }
            for (const QString &place : login->present)
                if (QFileInfo(PathPattern::resolved(place, "/")).isDir())
                    give(place, Access::Writing);
        }
    holdAll(wall, rules.deny);
    return wall;
}

QString wouldDoAlone(const QList<ShellCommand> &commands, const QString &refused)
{
    const auto isNeeded = [&](const QString &place) { return Files::isAtOrIn(refused.section(' ', 1), place); };
    for (const ShellCommand &command : commands.size() > 1 ? commands : QList<ShellCommand>()) {
        const PlainCommand plain(command.text);
        const Login *login = loginOf(plain);
        if ((refused.startsWith("use sudo") && isRaised(plain)) || (login && std::ranges::any_of(login->read, isNeeded)))
            return command.text;
    }
    return {};
}

static QString beginning(const QString &line)
{
    return "Refused(" + line + ")\n";
}

void noteRefusal(SessionRules &session, const QString &line, const QString &refused, bool hasFailed)
{
    constexpr qint64 atOnce = 600; // seconds
    const QString until = hasFailed ? "" : QString::number(QDateTime::currentSecsSinceEpoch() + atOnce);
    session.add({beginning(line) + until + '\n' + refused});
}

QString refusedTo(const SessionRules &session, const QString &line)
{
    for (const QString &rule : session.rules()) {
        if (!rule.startsWith(beginning(line)))
            continue;
        const QString told = rule.mid(beginning(line).size()), until = told.section('\n', 0, 0);
        if (until.isEmpty() || until.toLongLong() > QDateTime::currentSecsSinceEpoch())
            return told.section('\n', 1);
    }
    return {};
}
