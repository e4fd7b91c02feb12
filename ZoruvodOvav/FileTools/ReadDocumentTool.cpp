#include "FileTools/ReadDocumentTool.h"

#include "Formats/Documents/DocumentText.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wait.h"
#include "Sessions/Saved/ReadMarks.h"

#include <QDateTime>
#include <QFileInfo>
#include <mutex>
#include <thread>

using namespace std::chrono_literals;

static constexpr qint64 window = 60'000;

const ToolDefinition &ReadDocumentTool::definition() const
{
    static const ToolDefinition definition{.name = "read_document",
        .description = "Read a document that isn't a text file, as text: a PDF, a Word file (.docx, .doc), RTF, an Excel workbook (.xlsx: "
                       "each sheet's rows, with tabs between cells), a PowerPoint presentation (.pptx: each slide's text and notes), and "
                       "Pages, Numbers and Keynote files that carry a preview. You get the words, not the look: no fonts, pictures or "
                       "layout. At most 60000 characters come back at a time: use `from` to read further. For a text file, use read_file. "
                       "The user may need to approve it, and may say no.",
        .inputSchema = R"json({"type": "object", "properties": {
"path": {"type": "string", "description": "The file, e.g. ~/Documents/budget.xlsx"},
"from": {"type": "integer", "description": "The character to start at, to read on in a long document (0 if left out)"}
}, "required": ["path"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

namespace {

struct Document {
    DocumentText::Contents text;
    qint64 count = 0; // of characters
};

// The last document is kept as read for a while: whoever reads on in a long one doesn't wait for all of it again.
class LastDocument {
public:
    std::shared_ptr<const Document> read(const QString &path);

private:
    void letGo();

    std::mutex mutex_;
    std::tuple<QString, QDateTime, qint64> place_;
    std::shared_ptr<const Document> last_;
    BootClock::time_point used_;
};

}

std::shared_ptr<const Document> LastDocument::read(const QString &path)
{
    const QFileInfo info(path);
    const auto asked = std::tuple(path, info.lastModified(), info.size());
    {
        const std::lock_guard lock(mutex_);
        used_ = BootClock::now();
        if (last_ && info.isFile() && place_ == asked)
            return last_;
    }
    Document document{.text = DocumentText::text(path)};
    document.count = Text::count(document.text.text);
    const auto read = std::make_shared<const Document>(std::move(document));
    const std::lock_guard lock(mutex_);
    if (!last_)
        std::thread([this] { letGo(); }).detach();
    place_ = asked;
    used_ = BootClock::now();
    return last_ = read;
}

// When nobody has read in it for ten minutes.
void LastDocument::letGo()
{
    while (true) {
        sleepFor(1min);
        const std::lock_guard lock(mutex_);
        if (BootClock::now() - used_ < 10min)
            continue;
        last_.reset();
        return;
    }
}

ToolOutput ReadDocumentTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString path = FileTool::judgedPath(input, context);
    static auto &last = *new LastDocument; // never destroyed: a thread looks after it
    const std::shared_ptr<const Document> document = last.read(path);
    const qint64 count = document->count, asked = JsonObject::integer(input.fields(), "from").value_or(0);
    const qint64 start = std::max<qint64>(asked, 0);
    if (asked >= std::max<qint64>(count, 1))
        throw Failure(QString("The document's text is %1 characters long, so there's nothing from %2 on.").arg(count).arg(start));
    const QString text = Text::first(Text::withoutFirst(document->text.text, start), window);
    const qint64 end = std::min(count, start + window);

    const QString size = count >= 1000 ? QString::number(count / 1000) + "k characters" : QString::number(count) + " characters";
    const QString range = asked > 0 || end < count ? QString("%1–%2 of ").arg(start).arg(end) : QString();
    ReadMarks::take(path, *context.outsideContent);
    ToolOutput output{.text = PathPattern::abbreviated(path) + ", a " + document->text.kind + ", as text:\n\n" +
            (text.isEmpty() ? "(It has no text.)" : text),
        .summary = document->text.kind + " · " + range + size};
    if (end < count)
        output.text += QString("\n\n(Characters %1–%2 of %3. Use from %2 to read on.)").arg(start).arg(end).arg(count);
    return output;
}
