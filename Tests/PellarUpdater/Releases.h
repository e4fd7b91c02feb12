#pragma once

#include "FolderTest.h"
#include "PellarUpdater/Release/Release.h"
#include "PellarUpdater/UpdatePolicy.h"
#include "PellarUpdater/UpdateStateDirectory.h"
#include "Platform/Programs/Programs.h"

#include <QDir>

// A test with builds of a few files, and the keys with which they are signed. Their program is a script that writes into the test's folder
// how it was opened.
class Releases : public FolderTest {
protected:
    Releases()
    {
        key("developer");
        useServer("127.0.0.1:1");
    }
    ~Releases() override { UpdatePolicy::set({}); }

    void useServer(const QString &host) const { UpdatePolicy::set(UpdatePolicy::of("com.pellar.app", host, publicKey)); }

    // The file of a new private key.
    QString key(const QString &name)
    {
        const QString file = folder.filePath(name + ".pem");
        EXPECT_TRUE(Programs::run({.program = "openssl", .arguments = {"genpkey", "-algorithm", "ed25519", "-out", file}}).succeeded());
        if (publicKey.isEmpty())
            publicKey = Programs::run({.program = "openssl", .arguments = {"pkey", "-in", file, "-pubout", "-outform", "DER"}})
                            .output.right(32)
                            .toHex();
        return file;
    }

    AppBundle build(const QString &place, int number, const QByteArray &atCheck = "exit 0", const QString &signer = "developer") const
    {
        const AppBundle bundle{folder.filePath(place + "/Pellar.app")};
        const auto add = [](const QString &file, const QByteArray &contents, bool isProgram) {
            Files::makeFolder(QFileInfo(file).path());
            Files::write(file, contents, QFile::ReadOwner | QFile::WriteOwner | (isProgram ? QFile::ExeOwner : QFile::Permissions()));
        };
        add(bundle.infoPlist(),
            "<plist><dict><key>CFBundleIdentifier</key><string>com.pellar.app</string><key>CFBundleShortVersionString</key><string>2.3</"
            "string>"
            "<key>CFBundleVersion</key><string>" +
                QByteArray::number(number) + "</string></dict></plist>",
            false);
        add(bundle.executable(),
            "#!/bin/sh\nif [ \"$1\" = --check ]; then " + atCheck + "; fi\necho \"" + QByteArray::number(number) + " $*\" > '" +
                folder.filePath("opened").toUtf8() + "'\n",
            true);
        add(bundle.helper(), "#!/bin/sh\necho \"$*\"\n", true);
        add(bundle.path + "/Contents/MacOS/Resources/häuser 1.md", "Houses", false);
        Release::sign(bundle, folder.filePath(signer + ".pem"));
        return bundle;
    }

    static UpdateManifest manifest(qint64 number)
    {
        return {.version = "2.3", .build = number, .minimumOS = "2.36", .url = "http://127.0.0.1:1/a.zip"};
    }

    // The names in a folder, hidden ones too.
    static QStringList names(const QString &path) { return QDir(path).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot); }

    QByteArray publicKey;
};
