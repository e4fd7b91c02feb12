#pragma once

#include "Knowledge/KnowledgeAsset.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Knowledge/KnowledgeMaking.h"
#include "Library/Bundles/BundleReader.h"
#include "Platform/Files.h"

#include <QBuffer>
#include <QPainter>
#include <QTemporaryDir>

// A knowledge bundle with every kind of document and file, in a workspace of its own.
class SampleBundle {
public:
    SampleBundle()
    {
        Workspaces::within(workspace, [this] {
            bundle = Knowledge::create("Brand guidelines", "How we look and sound, in print and on screens.", {}, "ada/grand-4");
            Knowledge::add({picture(), "assets/mark.png", "The mark on its ground", ""}, bundle, "ada/grand-4");
            Knowledge::add(
                {"name,hex\nScarlet,#d8321f\n", "assets/colours.csv", "All colours with their values", ""}, bundle, "ada/grand-4");
            write("overview",
                {.type = "Concept",
                    .title = "Overview",
                    .description = "Where to begin.",
                    .body = "Begin with [colours](/colours.md), then read [the voice](voice/tone.md#short)."},
                "human:Bo");
            write("colours",
                {.type = "Rule",
                    .title = "Colours",
                    .description = "The three colours, and where each belongs.",
                    .tags = {"print", "screen"},
                    .sources = {"https://example.com/brand/colours-and-their-values", "Notes of the spring meeting"},
                    .body = "# Colours\n\nUse **scarlet** for what matters. See the [mark](assets/mark.png) and "
                            "[more](https://example.com).\n\n"
                            "![The mark on its ground](/assets/mark.png)\n\n| Name | Value |\n| --- | --- |\n| Scarlet | `#d8321f` |\n"
                            "| [Tone](voice/tone.md) | none |\n\n- one\n- two\n"},
                "ada/grand-4");
            write("voice/tone",
                {.type = "How-to",
                    .title = "Tone of voice",
                    .description = "Plain words, short sentences.",
                    .staleAfter = "2020-01-01",
                    .body = "Write as you speak." + QString("\n\nAnd read it aloud.").repeated(60) + "\n\n## Keep it short!\n\nFew words." +
                        QString("\n\nRead it again.").repeated(60)},
                "human:Bo");
            write("voice/old-names", {.type = "Reference", .title = "Old names", .body = "Nobody uses these."}, "ada/grand-4");
            Knowledge::attach(bundle, "@ada", Knowledge::Access::Write);
            Knowledge::attach(bundle, "everyone", Knowledge::Access::Read);
        });
    }

    void write(const QString &name, const Knowledge::Draft &draft, const QString &author) const
    {
        Workspaces::within(workspace, [&] { Knowledge::write(draft, name, bundle, author); });
    }

    static QByteArray picture()
    {
        QImage image(480, 200, QImage::Format_RGB32);
        image.fill("#f4efe6");
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(QColor("#d8321f"));
        painter.setPen(Qt::NoPen);
        painter.drawEllipse(190, 50, 100, 100);
        QBuffer bytes;
        image.save(&bytes, "PNG");
        return bytes.data();
    }

private:
    const QTemporaryDir folder_;

public:
    const Workspace workspace{.handle = "sample", .name = "Sample", .folder = Files::resolved(folder_.path())};
    KnowledgeBundle bundle;
};
