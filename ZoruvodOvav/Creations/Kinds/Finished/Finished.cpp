#include "Creations/Kinds/Finished/Finished.h"

#include "Creations/Kinds/Finished/FilmedPage.h"
#include "Creations/Kinds/Finished/IconSet.h"
#include "Creations/Kinds/Table/Table.h"
#include "Formats/CSV.h"
#include "Formats/Documents/TypesetPDF.h"
#include "Formats/Documents/WordDocument.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"

#include <QDir>

using Typeset::Block;
using Typeset::Layout;

static std::optional<Json> objectIn(const QString &name, const QString &folder)
{
    try {
        return StageChecks::object(name, folder);
    } catch (const Failure &) {
        return {};
    }
}

// A text with something in it.
static std::optional<QString> textIn(const QString &name, const Creation &creation)
{
    const std::optional<QString> text = Files::textIfReadable(creation.folder + '/' + name);
    return text && !text->trimmed().isEmpty() ? text : std::nullopt;
}

static QByteArray withoutDate(QByteArray pdf)
{
    const qsizetype date = pdf.indexOf("/CreationDate ("), end = pdf.indexOf(')', date);
    return date < 0 || end < 0 ? pdf : pdf.remove(date, end - date);
}

// The same pages keep their file: it would count as changed otherwise.
static void writeWhole(const QString &file, const QByteArray &contents)
{
    if (QFileInfo::exists(file) && withoutDate(Files::existing(file)) == withoutDate(contents))
        return;
    Files::makeFolder(QFileInfo(file).path());
    Files::write(file, contents);
}

static QByteArray screenplay(const QString &text, const Json &outline)
{
    const Typeset::Screenplay play = Typeset::fountain(text);
    const auto outlined = [&](const char *name) { return JsonObject::text(outline, name).value_or(""); };
    const QString title = play.title.value("title", outlined("title")),
                  author = play.title.value("author", play.title.value("authors", outlined("author")));
    QStringList cover;
    if (!title.isEmpty())
        cover.append(title.toUpper());
    if (!title.isEmpty() && !author.isEmpty())
        cover << "Written by" << author;
    return Typeset::pdf(play.blocks, Layout::Screenplay, cover);
}

void Finished::typeset(const StageStep &step, const Creation &creation)
{
    const QString source = step.words[0], pdf = creation.folder + '/' + step.words[1], kind = step.words.value(2);
    const std::optional<QString> text = textIn(source, creation);
    if (!text)
        return;
    const Json outline = objectIn("outline.json", creation.folder).value_or(Json::object());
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

void Finished::docx(const StageStep &step, const Creation &creation)
{
    const std::optional<QString> text = textIn(step.words[0], creation);
    if (!text)
        return;
    const QList<Block> blocks = Typeset::markdown(*text);
    const auto title = std::ranges::find(blocks, Typeset::Kind::Title, &Block::kind);
    WordDocument::write(blocks, title != blocks.end() ? title->text : creation.title, creation.folder + '/' + step.words[1]);
}

void Finished::bind(const StageStep &step, const Creation &creation)
{
    const QString pictures = creation.folder + '/' + step.words[0];
    QStringList names = QDir(pictures).entryList({"*.jpg", "*.jpeg", "*.png"}, QDir::Files | QDir::Hidden), files;
    names.sort();
    for (const QString &name : names)
        if (StageChecks::staysInside(pictures + '/' + name, creation.folder))
            files.append(pictures + '/' + name);
    if (const std::optional<QByteArray> pages = Typeset::pdfOfPictures(files))
        writeWhole(creation.folder + '/' + step.words[1], *pages);
}

void Finished::xlsx(const StageStep &step, const Creation &creation)
{
    const std::optional<QString> text = Files::textIfReadable(creation.folder + '/' + step.words[0]);
    const std::optional<Json> sheet = objectIn(step.words[1], creation.folder);
    if (!text || !sheet)
        return;
    const auto named = [](const Json &item, const char *name, const char *usual) { return JsonObject::text(item, name).value_or(usual); };
    const QList<Workbook::Column> columns = Table::columns(*sheet);
    QList<Workbook::Total> totals;
    for (const Json &total : JsonObject::list(*sheet, "totals"))
        totals.append(
            {named(total, "label", ""), named(total, "column", ""), named(total, "function", "sum"), JsonObject::number(total, "value")});
    const QList<QStringList> rows = CSV::rows(*text);
    if (!columns.isEmpty() && rows.size() > 1)
        Workbook::write(columns, rows.mid(1), totals, named(*sheet, "title", "Sheet1"), creation.folder + '/' + step.words[2]);
}

void Finished::icon(const StageStep &step, const Creation &creation)
{
    if (const QString picture = creation.folder + '/' + step.words[0]; QFileInfo::exists(picture))
        IconSet::write(picture, creation.folder + '/' + step.words[1]);
}

void Finished::record(const StageStep &step, const Creation &creation)
{
    const QString page = creation.folder + '/' + step.words[0];
    if (!QFileInfo::exists(page + "/index.html"))
        return;
    if (const std::optional<Json> storyboard = objectIn(step.words[1], creation.folder))
        FilmedPage::record(page, *storyboard, creation.folder + '/' + step.words[2], creation);
}
