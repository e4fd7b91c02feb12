#include "Made/Previews/PreviewKind.h"

#include "Made/Previews/OfficePaper.h"

#include <QFileInfo>
#include <QMimeDatabase>

PreviewKind::Value PreviewKind::of(const QString &file)
{
    static const QStringList office{"doc", "docx", "odt", "rtf", "pages", "ppt", "pptx", "odp", "key", "xls", "xlsx", "ods", "numbers"};
    static const QStringList texts{"fountain", "jsx", "tsx", "vue", "svelte", "swift", "conf", "env"}; // which the system doesn't know
    const QFileInfo there(file);
    if (there.exists() && !there.isFile()) // reading a pipe would wait for somebody to write into it
        return Nothing;
    if (office.contains(there.suffix().toLower()))
        return OfficePaper::isPossible() ? Office : Nothing;
    const QMimeType type = QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    if (type.inherits("image/svg+xml"))
        return Drawing;
    if (type.inherits("text/html"))
        return Page;
    if (type.inherits("application/pdf"))
        return Paper;
    static const std::pair<const char *, Value> families[]{{"image/", Picture}, {"video/", Film}, {"audio/", Sound}};
    for (const auto &[family, kind] : families)
        if (type.name().startsWith(family))
            return kind;
    return type.inherits("text/plain") || texts.contains(there.suffix().toLower()) ? Text : Nothing;
}
