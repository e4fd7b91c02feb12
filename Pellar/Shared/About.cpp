#include "Shared/About.h"

#include "Platform/Files.h"
#include "Platform/ThisProgram.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <unistd.h>

static QString contents(const QString &file)
{
    return Files::textIfReadable(file).value_or("").trimmed();
}

static QString processor()
{
    for (const QString &line : contents("/proc/cpuinfo").split('\n'))
        if (line.startsWith("model name"))
            return line.section(':', 1).trimmed();
    return {};
}

// What is built in. What the system says that it has is less, since it keeps some for itself.
static quint64 installedMemory()
{
    const QDir blocks("/sys/devices/system/memory");
    const quint64 size = contents(blocks.filePath("block_size_bytes")).toULongLong(nullptr, 16);
    quint64 count = 0;
    for (const QString &block : blocks.entryList({"memory*"}, QDir::Dirs))
        count += contents(blocks.filePath(block + "/online")) == "1";
    const quint64 bytes = count * size;
    return bytes ? bytes : quint64(::sysconf(_SC_PHYS_PAGES)) * ::sysconf(_SC_PAGESIZE);
}

const QString &About::versionAndBuild()
{
    const ThisProgram::Facts &facts = ThisProgram::facts();
    static const QString text = facts.version + (facts.build.isEmpty() ? QString() : ", build " + facts.build);
    return text;
}

const std::optional<QDateTime> &About::built()
{
    static const QFileInfo program(QCoreApplication::applicationFilePath());
    static const std::optional<QDateTime> date = program.exists() ? std::optional(program.lastModified()) : std::nullopt;
    return date;
}

const QString &About::place()
{
    static const QString folder = shortened(QCoreApplication::applicationDirPath(), QDir::homePath());
    return folder;
}

const QString &About::machine()
{
    static const QString chip = processor(), gigabytes = memory(installedMemory());
    static const QString text = chip.isEmpty() ? gigabytes : chip + " / " + gigabytes;
    return text;
}

QString About::shortened(const QString &path, const QString &home)
{
    const QString whole = path.size() > 1 && path.endsWith('/') ? path.chopped(1) : path;
    return whole == home || whole.startsWith(home + '/') ? "~" + whole.mid(home.size()) : whole;
}

QString About::memory(quint64 bytes)
{
    return QString::number(qRound64(bytes / double(1 << 30))) + " GB";
}
