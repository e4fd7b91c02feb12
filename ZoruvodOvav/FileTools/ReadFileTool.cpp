#include "FileTools/ReadFileTool.h"

#include "Formats/Documents/DocumentText.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"
#include "Sessions/Saved/ReadMarks.h"
#include "Tools/Tools.h"

#include <QFileInfo>

static constexpr qint64 window = 2000;

const ToolDefinition &ReadFileTool::definition() const
{
    static const ToolDefinition definition{.name = "read_file",
        .description = "Read a text file on the user's " MACHINE
                       ", with its lines numbered. Use it rather than cat or head in the terminal. A path can start with ~ (the home "
                       "folder); a relative path starts in the session's folder. At most 2000 lines come back at a time: use start_line to "
                       "read further. The user may need to approve it, and may say no.",
        .inputSchema = R"json({"type": "object", "properties": {
"path": {"type": "string", "description": "The file, e.g. ~/Documents/notes.txt"},
"start_line": {"type": ["integer", "null"], "description": "The first line to read (1 is the first). Null to start at the beginning."}
}, "required": ["path", "start_line"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

// As an agent sees them: without the carriage returns of a Windows file.
static QStringList linesOf(QString text)
{
    if (text.startsWith(u'\ufeff'))
        text.remove(0, 1);
    QStringList lines = text.replace("\r\n", "\n").split('\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

ToolOutput ReadFileTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString path = FileTool::judgedPath(input, context);
    if (const QString kind = DocumentText::kinds().value(QFileInfo(path).suffix().toLower()); !kind.isEmpty())
        throw Failure(PathPattern::abbreviated(path) + " is a " + kind + ", not a text file" +
            (Tools::tool("read_document") ? ": read it with read_document." : "."));
    const QStringList lines = linesOf(FileTool::existingText(path));
    const qint64 count = lines.size(), first = std::max<qint64>(JsonObject::integer(input.fields(), "start_line").value_or(1), 1);
    if (first > std::max<qint64>(count, 1))
        throw Failure(QString("The file has %1, so there's no line %2.").arg(Text::counted(count, "line")).arg(first));
    if (count == 0)
        return {.text = "(The file is empty.)", .summary = "Read 0 lines"};

    const qint64 last = std::min(count, first + window - 1);
    QStringList shown;
    for (qint64 number = first; number <= last; ++number)
        shown.append(QString::number(number).rightJustified(6) + '\t' + lines[number - 1]);
    ReadMarks::take(path, *context.outsideContent);
    ToolOutput output{.text = shown.join('\n'), .summary = "Read " + Text::counted(count, "line")};
    if (last - first + 1 < count)
        output.summary = QString("Read lines %1–%2 of %3").arg(first).arg(last).arg(count);
    if (last < count)
        output.text += QString("\n(Lines %1–%2 of %3. Use start_line %4 to read on.)").arg(first).arg(last).arg(count).arg(last + 1);
    return output;
}
