#pragma once

#include "Failing.h"
#include "FolderTest.h"
#include "Knowledge/KnowledgeMaking.h"
#include "Records/Workspace.h"

#include <QBuffer>
#include <QImage>

// A workspace of its own with a bundle that a test can fill.
class Bundles : public FolderTest {
protected:
    Bundles()
    {
        WorkContext::current().bound.insert(&Workspaces::bound, std::any(workspace));
        notes = Knowledge::create("Notes", "What we know", {}, "ada/model");
    }
    ~Bundles() override { WorkContext::current().bound.clear(); }

    // A file of the bundle, or nothing.
    QString text(const QString &name) const { return Files::textIfReadable(notes.folder + '/' + name).value_or("none"); }
    void put(const QString &name, const QByteArray &text) const { write("knowledge/notes/" + name, text); }
    QStringList history() const
    {
        QStringList messages;
        for (const Git::Snapshot &snapshot : Knowledge::history(notes, 100))
            messages.append(snapshot.message);
        return messages;
    }

    static QByteArray picture()
    {
        QImage image(40, 20, QImage::Format_RGB32);
        image.fill(Qt::red);
        QBuffer bytes;
        image.save(&bytes, "PNG");
        return bytes.data();
    }

    const Workspace workspace{.handle = "test", .name = "Test", .folder = Files::resolved(folder.path())};
    KnowledgeBundle notes;
};
