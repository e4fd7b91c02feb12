#pragma once

#include "Platform/Files.h"

#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// A test that writes files into a folder of its own.
class FolderTest : public testing::Test {
protected:
    void write(const QString &name, const QByteArray &text) const
    {
        const QString file = folder.filePath(name);
        Files::makeFolder(QFileInfo(file).path());
        Files::write(file, text);
    }

    QTemporaryDir folder;
};
