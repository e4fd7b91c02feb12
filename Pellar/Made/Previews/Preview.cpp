#include "Made/Previews/Preview.h"

#include "Kit/Window.h"
#include "Made/Previews/OfficePaper.h"

#include <QFileInfo>
#include <QPdfDocument>
#include <QQuickItem>

bool Preview::isMarkdown() const
{
    return QStringList{"md", "markdown"}.contains(QFileInfo(file_).suffix().toLower());
}

static QVariantList pagesOf(const QString &paper)
{
    QPdfDocument document;
    QVariantList pages;
    if (!paper.isEmpty() && document.load(paper) == QPdfDocument::Error::None)
        for (int page = 0; page < document.pageCount(); ++page)
            pages.append(document.pagePointSize(page));
    return pages;
}

static std::optional<QString> beginningOf(const QString &file)
{
    constexpr qint64 most = 400'000; // bytes: more than anybody reads in such a window
    QFile source(file);
    return source.open(QIODevice::ReadOnly) ? std::optional(QString::fromUtf8(source.read(most))) : std::nullopt;
}

void Preview::setFile(const QString &file)
{
    if (file_ == file)
        return;
    file_ = file;
    set_isRead(false);
    set_text({});
    set_pages({});
    emit fileChanged();
    using Read = std::pair<std::optional<QString>, QVariantList>;
    const auto read = [file, kind = kind()] {
        return Read(kind == PreviewKind::Text ? beginningOf(file) : std::nullopt,
            kind == PreviewKind::Paper        ? pagesOf(file)
                : kind == PreviewKind::Office ? pagesOf(OfficePaper::of(file))
                                              : QVariantList());
    };
    errand_ = Errand(read, [this](std::future<Read> ended) {
        const auto [text, pages] = ended.get();
        set_text(text);
        set_pages(pages);
        set_isRead(true);
    });
}

void Previews::show(const QString &file, const QString &name)
{
    static Window &window = *new Window({"Made/PreviewView"}, "", {860, 640}, {320, 240});
    static const bool isPlaced = (window.keepFrame("preview"), true);
    Q_UNUSED(isPlaced)
    window.setTitle(name);
    window.rootObject()->setProperty("name", name);
    window.rootObject()->setProperty("file", QString()); // it may have changed since it was looked at last
    window.rootObject()->setProperty("file", file);
    window.come();
}
