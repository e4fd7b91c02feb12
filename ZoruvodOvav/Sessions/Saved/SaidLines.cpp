#include "Sessions/Saved/SaidLines.h"

#include "Sessions/Saved/ChatRecord.h"

#include <QFile>
#include <QHash>
#include <mutex>
#include <sys/stat.h>

namespace {

class Counted {
public:
    void readOn(QFile &file)
    {
        struct stat facts;
        if (::fstat(file.handle(), &facts) != 0)
            return;
        if (facts.st_ino != id_ || facts.st_size < size_) // another file is there now
            *this = Counted();
        id_ = facts.st_ino;
        file.seek(size_);
        for (QByteArray line = file.readLine(); line.endsWith('\n'); line = file.readLine()) {
            if (marks_.size() * step == lines_)
                marks_.append({size_, said_});
            size_ += line.size();
            if (!line.endsWith("}\n"))
                continue; // it was cut off
            ++lines_;
            said_ += !ChatRecord::isTool(line);
        }
    }

    qint64 lines() const { return lines_; }
    qint64 said() const { return said_; }
    qint64 saidBefore(qint64 line, QFile &file) const
    {
        if (line >= lines_)
            return said_;
        auto [place, said] = marks_[line / step];
        file.seek(place);
        for (qint64 left = line % step; left > 0;) {
            const QByteArray read = file.readLine();
            if (!read.endsWith("}\n"))
                continue;
            said += !ChatRecord::isTool(read);
            --left;
        }
        return said;
    }

private:
    static constexpr qint64 step = 256;
    struct Mark {
        qint64 place, said; // before each so many lines
    };
    ino_t id_ = 0;
    qint64 size_ = 0, lines_ = 0, said_ = 0;
    QList<Mark> marks_;
};

}

qint64 SaidLines::among(qint64 count, const QStringList &files)
{
    static std::mutex mutex;
    static QHash<QString, Counted> all;
    const std::lock_guard lock(mutex);
    qint64 said = 0;
    for (auto name = files.crbegin(); name != files.crend() && count > 0; ++name) {
        QFile file(*name);
        if (!file.open(QIODevice::ReadOnly))
            continue;
        Counted &counted = all[*name];
        counted.readOn(file);
        said += counted.said() - counted.saidBefore(std::max<qint64>(counted.lines() - count, 0), file);
        count -= counted.lines();
    }
    return said;
}
