#include "Formats/Documents/DocumentText.h"

#include "Formats/Archive.h"
#include "Formats/Documents/PDFFile.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"
#include "Platform/Programs/Sandbox.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QRegularExpression>

using namespace std::chrono_literals;

static constexpr qint64 most = 256 << 20; // of what a document holds unpacked

const QMap<QString, QString> &DocumentText::kinds()
{
    static const QMap<QString, QString> kinds{{"pdf", "PDF"}, {"docx", "Word document"}, {"doc", "Word document"}, {"rtf", "RTF document"},
        {"rtfd", "RTF document"}, {"odt", "OpenDocument text"}, {"xlsx", "Excel workbook"}, {"pptx", "PowerPoint presentation"},
        {"pages", "Pages document"}, {"numbers", "Numbers spreadsheet"}, {"key", "Keynote presentation"}};
    return kinds;
}

static Failure locked(const QString &name)
{
    return Failure(name + " needs a password to open.");
}

static QString pdfText(const PDFFile &file, const QString &name)
{
    const std::optional<PDFFile::Text> document = file.text();
    if (!document)
        throw Failure(name + " isn't a PDF that can be read.");
    if (document->facts.isLocked)
        throw locked(name);
    QStringList pages;
    for (const QString &page : document->pages)
        pages.append(page.trimmed());
    if (std::ranges::all_of(pages, &QString::isEmpty))
        throw Failure(
            name + " has no text in it: its pages are pictures (a scan). Attach it to a prompt for the model to look at instead.");
    if (pages.size() == 1)
        return pages.first();
    for (qsizetype at = 0; at < pages.size(); ++at)
        pages[at].prepend("--- Page " + QString::number(at + 1) + " ---\n");
    return pages.join("\n\n");
}

QString DocumentText::pdf(const QString &path)
{
    return pdfText(PDFFile(path), QFileInfo(path).fileName());
}

static QByteArray beginning(const QString &path)
{
    QFile file(path);
    return QFileInfo(path).isFile() && file.open(QIODevice::ReadOnly) ? file.read(8) : QByteArray();
}

static bool isOldForm(const QString &path)
{
    return beginning(path) == "\xd0\xcf\x11\xe0\xa1\xb1\x1a\xe1";
}

// Office programs wrap a document with a password in the form of their old ones.
static bool isEncrypted(const QString &path)
{
    static const QString name = "EncryptedPackage";
    return isOldForm(path) && Files::existing(path).contains(QByteArray(reinterpret_cast<const char *>(name.utf16()), name.size() * 2));
}

static DocumentText::Parts unpacked(const QString &path, const std::function<bool(const QString &)> &wants)
{
    const QString name = QFileInfo(path).fileName();
    if (isEncrypted(path))
        throw locked(name);
    try {
        if (beginning(path).startsWith("PK"))
            return Archive::files(path, wants, most);
    } catch (const Archive::TooLarge &) {
        throw Failure(name + " is too large to be read: unpacked, it takes more than 256 MB.");
    } catch (const Failure &) { // as below
    }
    throw Failure(name + " couldn't be opened: it isn't the kind of file its name says.");
}

static bool isXML(const QString &name)
{
    return name.endsWith(".xml") || name.endsWith(".rels");
}

// Emoji come as two halves, each written by itself, which isn't UTF-8.
static QString joined(const QByteArray &text)
{
    QString all;
    qsizetype from = 0;
    for (qsizetype at = text.indexOf('\xed'); at >= 0 && at + 6 <= text.size(); at = text.indexOf('\xed', at + 1)) {
        const auto byte = [&](int offset) { return uchar(text[at + offset]); };
        if ((byte(1) & 0xf0) != 0xa0 || byte(3) != 0xed || (byte(4) & 0xf0) != 0xb0)
            continue;
        all += QString::fromUtf8(text.sliced(from, at - from));
        for (const int half : {0, 3})
            all += QChar(0xd000 | (byte(half + 1) & 0x3f) << 6 | (byte(half + 2) & 0x3f));
        from = at + 6;
        at += 5;
    }
    return all + QString::fromUtf8(text.sliced(from));
}

// Their other forms tell in their own ways that they are locked.
static bool isEncrypted(const DocumentText::Parts &openDocument)
{
    return openDocument.value("META-INF/manifest.xml").contains(":encryption-data");
}

// The old form of Word has a reader of its own. It sees nothing but this file.
static std::optional<QString> oldWordDocument(const QString &path)
{
    const QString file = Files::resolved(path);
    const Sandbox sandbox{.places = {{file, Sandbox::Access::Reading}}};
    const ProgramResult result = Programs::run(
        sandbox.command("exec catdoc -w -d utf-8 -- '" + QString(file).replace('\'', R"('\'')") + '\'', "/"), {.output = most});
    if (result.errors.contains("[File is encrypted")) // the shell may have warned of something before
        throw locked(QFileInfo(path).fileName());
    if (!result.succeeded() || result.output.trimmed().isEmpty())
        return {};
    static const QRegularExpression address(R"(HYPERLINK (\\l )?"[^"\n]*"\s?)"); // stands before the words of a link
    return joined(result.output).remove(address).trimmed();
}

// What the first bytes say holds, whatever the file is called: many a .doc holds RTF.
static std::optional<QString> written(const QString &path)
{
    const QString file = QFileInfo(path).isDir() ? path + "/TXT.rtf" : path;
    const QByteArray start = beginning(file);
    if (start.startsWith("{\\rtf"))
        return DocumentText::richText(Files::existing(file));
    if (start.startsWith("PK") || isEncrypted(file)) {
        const DocumentText::Parts parts = unpacked(file, isXML);
        if (isEncrypted(parts))
            throw locked(QFileInfo(path).fileName());
        if (parts.contains("content.xml"))
            return DocumentText::openDocument(parts);
        return parts.value("[Content_Types].xml").contains("wordprocessingml") ? DocumentText::wordDocument(parts) : std::nullopt;
    }
    return isOldForm(file) ? oldWordDocument(file) : std::nullopt;
}

// Pages, Numbers and Keynote documents carry a picture of themselves, as a PDF.
static QString preview(const QString &path, const QString &ending)
{
    const QString name = QFileInfo(path).fileName(), inside = "QuickLook/Preview.pdf";
    try {
        if (QFileInfo(path).isDir())
            return DocumentText::pdf(path + '/' + inside);
        return pdfText(PDFFile(unpacked(path, [&](const QString &part) { return part == inside; }).value(inside)), name);
    } catch (const Failure &) {
        const auto [program, other] = ending == "pages" ? std::pair("Pages", " or a Word file")
            : ending == "numbers"                       ? std::pair("Numbers", " or an Excel file")
                                                        : std::pair("Keynote", "");
        throw Failure(name + " is a " + DocumentText::kinds()[ending] + " with no preview in it to read. Export it from " + program +
            " as a PDF" + other + ", and read that.");
    }
}

DocumentText::Contents DocumentText::text(const QString &path)
{
    const QFileInfo info(path);
    const QString ending = info.suffix().toLower(), kind = kinds().value(ending);
    if (kind.isEmpty())
        throw Failure(info.fileName() + " isn't a kind of document that can be read as text (" + kinds().keys().join(", ") + ").");
    if (!info.exists())
        throw Failure("There's no file at " + info.absoluteFilePath() + '.');
    if (ending == "pdf")
        return {pdf(path), kind};
    const ProgramResult result = Programs::run(
        {.program = QCoreApplication::applicationDirPath() + "/documentProgram", .arguments = {info.absoluteFilePath()}}, {.time = 30s});
    const QString said = QString::fromUtf8(result.output);
    if (result.succeeded())
        return {said, kind};
    throw Failure(result.exitCode == 1 ? said : info.fileName() + " couldn't be read: that takes too much memory or time.");
}

QString DocumentText::read(const QString &path)
{
    const QFileInfo info(path);
    const QString ending = info.suffix().toLower();
    if (ending == "xlsx")
        return workbook(unpacked(path, isXML));
    if (ending == "pptx")
        return presentation(unpacked(path, isXML));
    if (QStringList{"pages", "numbers", "key"}.contains(ending))
        return preview(path, ending);
    if (const std::optional<QString> text = written(path))
        return *text;
    throw Failure(info.fileName() + " couldn't be read as a " + kinds().value(ending) + '.');
}
