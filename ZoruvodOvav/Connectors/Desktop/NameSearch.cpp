#include "Connectors/Desktop/NameSearch.h"

#include "Platform/Failure.h"
#include "Platform/Text.h"
#include "Platform/Wait.h"

#include <QFile>
#include <cstring>
#include <dirent.h>
#include <memory>
#include <sys/stat.h>

static bool isPlain(QByteArrayView text)
{
    return std::ranges::all_of(text, [](char letter) { return static_cast<unsigned char>(letter) < 0x80; });
}

NameSearch::NameSearch(const QStringList &words)
{
    for (const QString &word : words) {
        const QString folded = Text::folded(word);
        const QByteArray bytes = folded.toUtf8();
        words_.append({folded, isPlain(bytes) ? bytes : QByteArray()});
    }
}

bool NameSearch::holds(const QString &name, qsizetype word) const
{
    return Text::folded(name).contains(words_[word].folded);
}

// Most names are ASCII, for which no text has to be made.
bool NameSearch::matches(const char *name) const
{
    char small[256];
    size_t length = 0;
    for (; name[length] && length < sizeof small; ++length) {
        if (static_cast<unsigned char>(name[length]) >= 0x80) {
            const QString text = Text::folded(QFile::decodeName(name));
            return std::ranges::all_of(words_, [&](const Word &word) { return text.contains(word.folded); });
        }
        small[length] = name[length] >= 'A' && name[length] <= 'Z' ? name[length] + 32 : name[length];
    }
    return std::ranges::all_of(words_,
        [&](const Word &word) { return !word.plain.isEmpty() && ::memmem(small, length, word.plain.constData(), word.plain.size()); });
}

QStringList NameSearch::paths(const QString &folder) const
{
    const BootClock::time_point end = BootClock::now() + std::chrono::minutes(1);
    QStringList found;
    std::vector<std::string> open{QFile::encodeName(folder).toStdString()};
    while (!open.empty()) {
        throwIfCancelled();
        if (BootClock::now() > end)
            throw Failure("File Search took over a minute, and was stopped. Narrow the search to a folder or a kind.");
        const std::string path = std::move(open.back()) + '/';
        open.pop_back();
        const std::unique_ptr<DIR, decltype([](DIR *it) { ::closedir(it); })> entries(::opendir(path.c_str()));
        if (!entries)
            continue;
        while (const dirent *entry = ::readdir(entries.get())) {
            if (entry->d_name[0] == '.')
                continue;
            bool isFolder = entry->d_type == DT_DIR;
            if (entry->d_type == DT_UNKNOWN) {
                struct stat facts;
                isFolder = ::lstat((path + entry->d_name).c_str(), &facts) == 0 && S_ISDIR(facts.st_mode);
            }
            if (matches(entry->d_name))
                found.append(QFile::decodeName((path + entry->d_name).c_str()));
            if (isFolder)
                open.push_back(path + entry->d_name);
        }
    }
    return found;
}
