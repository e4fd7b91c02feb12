/*
 * Makes the file of one stage step, such as a PDF, a Word document or a spreadsheet, from sources
 * in the creation's folder. build checks the step's paths, then hands them to the maker for the
 * step's kind, which reads its sources and passes them to the library for that format. A maker
 * whose source isn't there yet returns without writing, so build gives nothing in that case just
 * as it does after success. A Failure thrown on the way comes back from build as its sentence.
 */
#include "Creations/Finished.h"

#include "Creations/FilmedPage.h"
#include "Creations/IconSet.h"
#include "Formats/CSV.h"
#include "Formats/Documents/TypesetPDF.h"
#include "Formats/Documents/WordDocument.h"
#include "Formats/Documents/Workbook.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Records/StageCheck.h"

#include <QDir>

using Typeset::Block;
using Typeset::Layout;

// Turns a Failure into no value, so each caller decides what absence means: typeset and
// writeDocument go on with an empty object, writeSpreadsheet stops.
static std::optional<Json> objectIn(const QString &name, const QString &folder)
{
    try {
        return StageChecks::object(name, folder);
    } catch (const Failure &) {
        return {};
    }
}

// A text with something in it.
static std::optional<QString> textIn(const QString &file)
{
    const std::optional<QString> text = Files::textIfReadable(file);
    return text && !text->trimmed().isEmpty() ? text : std::nullopt;
}

// The target may lie in a subfolder that doesn't exist yet, so the folder is made before the file
// is written.
static void writeWhole(const QString &file, const QByteArray &contents)
{
    Files::makeFolder(QFileInfo(file).path());
    Files::write(file, contents);
}

static QByteArray screenplay(const QString &text, const Json &outline)
{
    const Typeset::Screenplay play = Typeset::fountain(text);
    const auto outlined = [&](const char *name) { return JsonObject::text(outline, name).value_or(""); };
    // The script's own title page wins over outline.json. For the author, “author” is tried first,
    // then “authors”, then the outline.
    const QString title = play.title.value("title", outlined("title")),
                  author = play.title.value("author", play.title.value("authors", outlined("author")));
    QStringList cover;
    if (!title.isEmpty())
        cover.append(title.toUpper());
    // An author without a title is left out, so the cover is then empty.
    if (!title.isEmpty() && !author.isEmpty())
        cover << "Written by" << author;
    return Typeset::pdf(play.blocks, Layout::Screenplay, cover);
}

// The file's ending is looked at before the kind, so a .fountain source becomes a screenplay
// whatever kind is given. Of the other sources, “report” and “document” get their own layouts
// without a cover; any other kind, or none, is set as a book.
static void typeset(const QString &source, const QString &pdf, const QString &kind, const QString &folder)
{
    const std::optional<QString> text = textIn(source);
    if (!text)
        return;
    const Json outline = objectIn("outline.json", folder).value_or(Json::object());
    if (source.endsWith(".fountain", Qt::CaseInsensitive))
        return writeWhole(pdf, screenplay(*text, outline));
    const QList<Block> blocks = Typeset::markdown(*text);
    if (kind == "report" || kind == "document")
        return writeWhole(pdf, Typeset::pdf(blocks, kind == "report" ? Layout::Report : Layout::Document));
    QStringList cover;
    if (const auto title = JsonObject::text(outline, "title"))
        cover.append(*title);
    if (const auto author = JsonObject::text(outline, "author"))
        cover.append("by " + *author);
    writeWhole(pdf, Typeset::pdf(blocks, Layout::Book, cover));
}

static void writeDocument(const QString &source, const QString &document, const QString &folder)
{
    const std::optional<QString> text = textIn(source);
    if (!text)
        return;
    const QList<Block> blocks = Typeset::markdown(*text);
    // The title is the first title block of the text, else the one in creation.json, else the last
    // part of the folder's path: /work/plans gives “plans”.
    const auto title = std::ranges::find(blocks, Typeset::Kind::Title, &Block::kind);
    const Json creation = objectIn("creation.json", folder).value_or(Json::object());
    WordDocument::write(
        blocks, title != blocks.end() ? title->text : JsonObject::text(creation, "title").value_or(folder.section('/', -1)), document);
}

static void bind(const QString &pictures, const QString &pdf)
{
    QStringList names = QDir(pictures).entryList({"*.jpg", "*.jpeg", "*.png"}, QDir::Files | QDir::Hidden), files;
    // Pages follow the plain string order of the names: 02.png comes before 10.png, but 2.png
    // would come after it.
    names.sort();
    for (const QString &name : names)
        files.append(pictures + '/' + name);
    if (const std::optional<QByteArray> pages = Typeset::pdfOfPictures(files))
        writeWhole(pdf, *pages);
}

// The table and the spreadsheet come as full paths, the description as a name inside the folder,
// because objectIn joins it to the folder itself.
static void writeSpreadsheet(const QString &table, const QString &description, const QString &spreadsheet, const QString &folder)
{
    const std::optional<QString> text = Files::textIfReadable(table);
    const std::optional<Json> sheet = objectIn(description, folder);
    if (!text || !sheet)
        return;
    const auto named = [](const Json &item, const char *name, const char *usual) { return JsonObject::text(item, name).value_or(usual); };
    QList<Workbook::Column> columns;
    for (const Json &column : JsonObject::list(*sheet, "columns"))
        columns.append({named(column, "name", ""), named(column, "type", "text"), named(column, "formula", "")});
    QList<Workbook::Total> totals;
    for (const Json &total : JsonObject::list(*sheet, "totals"))
        totals.append(
            {named(total, "label", ""), named(total, "column", ""), named(total, "function", "sum"), JsonObject::number(total, "value")});
    const QList<QStringList> rows = CSV::rows(*text);
    // The first row of the table is its heading and is dropped, as the column names come from the
    // description. A table of four rows gives three rows of data; one with a heading alone writes
    // nothing.
    if (!columns.isEmpty() && rows.size() > 1)
        Workbook::write(columns, rows.mid(1), totals, named(*sheet, "title", "Sheet1"), spreadsheet);
}

std::optional<QString> Finished::build(const StageStep &step, const QString &folder)
{
    using Kind = StageStep::Kind;
    // Words beyond the paths are cut off before the check, so the kind in “typeset text.md
    // book.pdf report” isn't taken for a path. The size is tested as well, since all_of is true
    // for an empty list.
    const QStringList names = step.words.mid(0, step.kind == Kind::Xlsx || step.kind == Kind::Record ? 3 : 2);
    const bool areInside = std::ranges::all_of(names, StageChecks::isInside);
    if (!areInside || names.size() < (step.kind == Kind::Xlsx || step.kind == Kind::Record ? 3 : 2))
        return "“" + step.line.simplified() + "” needs its files, as paths inside the creation.";
    const auto file = [&](qsizetype at) { return folder + '/' + names[at]; };
    // Icon and Record test here whether their source exists; the other makers do that for
    // themselves. names[1] is passed without the folder where objectIn adds it.
    try {
        if (step.kind == Kind::Typeset)
            typeset(file(0), file(1), step.words.value(2), folder);
        else if (step.kind == Kind::Docx)
            writeDocument(file(0), file(1), folder);
        else if (step.kind == Kind::Bind)
            bind(file(0), file(1));
        else if (step.kind == Kind::Xlsx)
            writeSpreadsheet(file(0), names[1], file(2), folder);
        else if (step.kind == Kind::Icon && QFileInfo::exists(file(0)))
            IconSet::write(file(0), file(1));
        else if (step.kind == Kind::Record && QFileInfo::exists(file(0) + "/index.html"))
            if (const std::optional<Json> storyboard = objectIn(names[1], folder))
                FilmedPage::record(file(0), *storyboard, file(2), folder.section('/', -1));
        return {};
    } catch (const Failure &failure) {
        return failure.message();
    }
}
