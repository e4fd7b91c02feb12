#pragma once

#include <QString>

// A file while it is made, beside the place that it is for. It goes with its maker, unless it was put there.
class UnfinishedFile {
public:
    explicit UnfinishedFile(const QString &place); // makes its folder
    UnfinishedFile(const UnfinishedFile &) = delete;
    ~UnfinishedFile();

    const QString &path() const { return path_; }
    // Takes the place of any file there.
    void finish();

    static bool isOne(const QString &name); // also of a program that was killed

private:
    const QString place_;
    const QString path_;
};
