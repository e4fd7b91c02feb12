#include "Formats/Documents/PDFFile.h"

#include "Formats/Documents/TextLimit.h"
#include "Platform/Programs/Programs.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QFileInfo>
#include <cstring>

using namespace std::chrono_literals;

PDFFile::PDFFile(const QString &path) : path_(QFileInfo(path).absoluteFilePath()) { }

// What the program writes, or nothing when it couldn't do it with the time and the memory that it gets.
std::optional<QByteArray> PDFFile::ask(const QStringList &question) const
{
    const ProgramResult result = Programs::run(
        {.program = QCoreApplication::applicationDirPath() + "/pdfProgram", .arguments = QStringList(path_) + question, .input = contents_},
        {.time = 30s});
    return result.succeeded() ? std::optional(result.output) : std::nullopt;
}

static PDFFile::Facts factsIn(QDataStream &answer)
{
    PDFFile::Facts facts;
    answer >> facts.isLocked >> facts.title >> facts.author >> facts.pages;
    return facts;
}

std::optional<PDFFile::Facts> PDFFile::facts() const
{
    const std::optional<QByteArray> answer = ask({"facts"});
    if (!answer)
        return {};
    QDataStream stream(*answer);
    return factsIn(stream);
}

std::optional<PDFFile::Text> PDFFile::text() const
{
    const std::optional<QByteArray> answer = ask({"text"});
    if (!answer)
        return {};
    QDataStream stream(*answer);
    Text text{factsIn(stream)};
    TextLimit limit;
    while (!stream.atEnd()) {
        stream >> text.pages.emplaceBack();
        limit.add(text.pages.last().size());
    }
    return text;
}

QImage PDFFile::picture(int page, const QSize &size) const
{
    const std::optional<QByteArray> pixels =
        ask({"picture", QString::number(page), QString::number(size.width()), QString::number(size.height())});
    QImage picture(size, QImage::Format_ARGB32);
    if (!pixels || picture.sizeInBytes() != pixels->size())
        return {};
    std::memcpy(picture.bits(), pixels->constData(), pixels->size());
    return picture;
}
