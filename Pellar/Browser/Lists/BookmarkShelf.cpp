#include "Browser/Lists/BookmarkShelf.h"

#include "Browser/Lists/UUIDText.h"
#include "Platform/Json.h"

#include <QFileInfo>

using Marks = QList<Bookmark>;

QVariant Bookmark::childrenOrUndefined() const
{
    return children ? QVariant::fromValue(*children) : QVariant();
}

bool Bookmark::operator==(const Bookmark &) const = default;

static std::optional<Marks> decoded(const Json &json)
{
    if (!json.is_array())
        return {};
    Marks marks;
    for (const Json &each : json) {
        const auto missing = [&](const char *name) {
            const Json *member = JsonObject::member(each, name);
            return !member || member->is_null();
        };
        const QString id = UUIDText::read(JsonObject::text(each, "id").value_or(""));
        const std::optional<QString> title = JsonObject::text(each, "title");
        if (id.isEmpty() || !title)
            return {};
        Bookmark mark{.id = id, .title = *title};
        if (!missing("url")) {
            mark.url = QUrl(JsonObject::text(each, "url").value_or(""));
            if (mark.url->isEmpty() || !mark.url->isValid())
                return {};
        }
        if (!missing("children")) {
            mark.children = decoded(*JsonObject::member(each, "children"));
            if (!mark.children)
                return {};
        }
        marks.append(mark);
    }
    return marks;
}

static Json written(const Marks &marks)
{
    Json list = Json::array();
    for (const Bookmark &mark : marks) {
        Json one{{"id", mark.id}, {"title", mark.title}};
        if (mark.url)
            one["url"] = mark.address();
        if (mark.children)
            one["children"] = written(*mark.children);
        list.push_back(one);
    }
    return list;
}

BookmarkShelf::BookmarkShelf(const QString &workspace) : workspace_(workspace), file_(workspace + "/browser/bookmarks.json")
{
    set_all(file_.read(decoded).value_or(Marks()));
    rows_.show(all());
    unsaved_.setInterval(3000);
    connect(&unsaved_, &QTimer::timeout, this, &BookmarkShelf::save);
}

void BookmarkShelf::finish()
{
    if (unsaved_.isActive())
        save();
}

void BookmarkShelf::save()
{
    if (!QFileInfo::exists(workspace_) || file_.write(written(all())))
        unsaved_.stop();
    else
        unsaved_.start();
}

void BookmarkShelf::change(const Marks &all)
{
    set_all(all);
    rows_.show(all);
    save();
}

Marks BookmarkShelf::folders() const
{
    Marks folders = all();
    folders.removeIf([](const Bookmark &mark) { return !mark.children; });
    return folders;
}

std::optional<Bookmark> BookmarkShelf::bookmark(const QUrl &url) const
{
    for (const Bookmark &mark : all()) {
        if (mark.url == url)
            return mark;
        for (const Bookmark &child : mark.children.value_or(Marks()))
            if (child.url == url)
                return child;
    }
    return {};
}

std::optional<Bookmark> BookmarkShelf::folder(const QString &name) const
{
    for (const Bookmark &mark : all())
        if (mark.children && mark.title.compare(name.trimmed(), Qt::CaseInsensitive) == 0)
            return mark;
    return {};
}

static bool holds(const Bookmark &folder, const QString &id)
{
    return folder.children && std::ranges::find(*folder.children, id, &Bookmark::id) != folder.children->end();
}

static Marks::iterator folderIn(Marks &marks, const QString &id)
{
    return std::ranges::find_if(marks, [&](const Bookmark &mark) { return mark.id == id && mark.children; });
}

Bookmark BookmarkShelf::add(const QString &title, const QUrl &url, const QString &folder)
{
    if (const std::optional<Bookmark> kept = bookmark(url)) {
        const auto holder = std::ranges::find_if(all(), [&](const Bookmark &mark) { return holds(mark, kept->id); });
        if ((holder == all().end() ? QString() : holder->id) != folder)
            move(kept->id, folder, {});
        return *kept;
    }
    const QString host = url.host(QUrl::FullyEncoded), name = title.trimmed();
    const Bookmark mark{.id = UUIDText::made(),
        .title = !name.isEmpty() ? name
            : host.isEmpty()     ? url.toString(QUrl::FullyEncoded)
                                 : host,
        .url = url};
    Marks marks = all();
    const auto holder = folderIn(marks, folder);
    (holder == marks.end() ? marks : *holder->children).append(mark);
    change(marks);
    return mark;
}

Bookmark BookmarkShelf::addFolder(const QString &name)
{
    if (const std::optional<Bookmark> known = folder(name))
        return *known;
    const QString title = name.trimmed();
    const Bookmark made{.id = UUIDText::made(), .title = title.isEmpty() ? "New Folder" : title, .url = {}, .children = Marks()};
    change(all() + Marks{made});
    return made;
}

Bookmark BookmarkShelf::makeFolder()
{
    QString name = "New Folder";
    for (int number = 2; folder(name); ++number)
        name = "New Folder " + QString::number(number);
    return addFolder(name);
}

void BookmarkShelf::rename(const QString &id, const QString &title)
{
    if (title.trimmed().isEmpty())
        return;
    Marks marks = all();
    const auto rename = [&](Marks &among) {
        const auto mark = std::ranges::find(among, id, &Bookmark::id);
        if (mark != among.end())
            mark->title = title.trimmed();
        return mark != among.end();
    };
    if (!rename(marks))
        for (Bookmark &mark : marks)
            if (mark.children)
                rename(*mark.children);
    change(marks);
}

void BookmarkShelf::remove(const QString &id)
{
    const auto isMeant = [&](const Bookmark &mark) { return mark.id == id; };
    Marks marks = all();
    marks.removeIf(isMeant);
    for (Bookmark &mark : marks)
        if (mark.children)
            mark.children->removeIf(isMeant);
    change(marks);
}

static std::optional<Bookmark> taken(Marks &marks, const QString &id)
{
    if (const auto mark = std::ranges::find(marks, id, &Bookmark::id); mark != marks.end())
        return marks.takeAt(mark - marks.begin());
    for (Bookmark &mark : marks)
        if (holds(mark, id))
            return taken(*mark.children, id);
    return {};
}

void BookmarkShelf::move(const QString &id, const QString &folder, const QString &before)
{
    Marks marks = all();
    const std::optional<Bookmark> moved = id == before || id == folder ? std::nullopt : taken(marks, id);
    if (!moved)
        return;
    const auto holder = moved->children ? marks.end() : folderIn(marks, folder);
    Marks &among = holder == marks.end() ? marks : *holder->children;
    among.insert(std::ranges::find(among, before, &Bookmark::id), *moved);
    change(marks);
}

QVariant BookmarkShelf::bookmarkOf(const QUrl &url) const
{
    const std::optional<Bookmark> mark = bookmark(url);
    return mark ? QVariant::fromValue(*mark) : QVariant();
}

QList<Bookmark> BookmarkShelf::inside(const QString &folder) const
{
    const auto holder = std::ranges::find(all(), folder, &Bookmark::id);
    return holder == all().end() ? Marks() : holder->children.value_or(Marks());
}

static const QString mark = "pellar-bookmark:";

QString BookmarkShelf::dragged(const QString &id) const
{
    return mark + id;
}

static QString draggedIn(const QString &text)
{
    return text.startsWith(mark) ? UUIDText::read(text.mid(mark.size())) : QString();
}

bool BookmarkShelf::isFolderDragged(const QString &text) const
{
    Marks marks = all();
    return folderIn(marks, draggedIn(text)) != marks.end();
}

bool BookmarkShelf::drop(const QString &text, const QString &folder, const QString &before)
{
    const QString id = draggedIn(text);
    if (!id.isEmpty())
        move(id, folder, before);
    return !id.isEmpty();
}
