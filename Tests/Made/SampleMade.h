#pragma once

#include "Made/MadeThings.h"
#include "Made/Sites.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"

#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>

// Made things of every kind, as real files.
class SampleMade {
public:
    SampleMade()
    {
        picture("waves.png", {900, 600}, "#2C7FB8", "#7FCDBB");
        picture("tower.jpg", {500, 900}, "#D95F0E", "#FEE391");
        write("letter.md", "# A letter\n\nDear **Ada**,\n\n- the lighthouse is built\n- the lamp is *lit*\n\n> Come and see it.\n");
        write("table.csv", "name,height\nlighthouse,41\nmast,18\n");
        write("broken.png", "this is no picture");
        write("drawing.svg",
            "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 120 80'><circle cx='60' cy='40' r='30' fill='#c33'/></svg>");
        QPdfWriter paper(file("paper.pdf"));
        QPainter pages(&paper);
        pages.setFont(QFont("Inter", 20));
        for (const char *words : {"The first page", "The second page"}) {
            if (words[4] == 's')
                paper.newPage();
            pages.drawText(400, 900, words);
        }
        pages.end();
        write("shop/index.html",
            "<style>body{background:#143;color:#fff;font:40px sans-serif;padding:60px}</style><h1>The Shop</h1>"
            "<p>Lamps, oil and wicks.</p>");
        const QString film = file("waves.mp4"), sound = file("horn.mp3");
        Programs::run({.program = "ffmpeg",
            .arguments = {"-loglevel", "error", "-f", "lavfi", "-i", "testsrc2=size=640x360:rate=25:duration=3", "-f", "lavfi", "-i",
                "sine=frequency=220:duration=3", "-pix_fmt", "yuv420p", "-shortest", film}});
        Programs::run({.program = "ffmpeg", .arguments = {"-loglevel", "error", "-f", "lavfi", "-i", "sine=duration=2", sound}});
    }

    QString file(const QString &name) const { return folder.filePath(name); }

    MadeFile made(const QString &name) const { return {.path = file(name), .kind = MadeFileKind::of(name)}; }

    MadeByStep step(const QString &name, const QString &speaker = {}) const
    {
        return {.file = made(name), .tool = "Write", .at = QDateTime::currentDateTime(), .speaker = speaker};
    }

    Artifact artifact(const QString &name, ArtifactKind::Value kind, const QString &title = {}) const
    {
        return {.id = file(name),
            .title = title.isEmpty() ? name.section('/', -1) : title,
            .kind = kind,
            .at = QDateTime::currentDateTime(),
            .file = file(name)};
    }

    Site site(bool isRunning, bool isStarting = false) const
    {
        return {.id = file("shop"),
            .kind = "Website",
            .service = isRunning ? std::optional(Service{.address = "http://localhost:8520/"}) : std::nullopt,
            .isStarting = isStarting};
    }

    ChatMade turn(const QStringList &names) const
    {
        ChatMade turn;
        for (const QString &name : names)
            turn.items.append({made(name), made(name).kind == MadeFileKind::Document ? "Write" : "Image", file(name) + " · 900 × 600"});
        return turn;
    }

    QVariantMap properties() const
    {
        QVariantList files, turns;
        for (const char *name : {"waves.png", "letter.md", "horn.mp3", "waves.mp4"})
            files.append(QVariant::fromValue(step(name, "ada")));
        for (const QStringList &names : {QStringList{"waves.png"}, QStringList{"tower.jpg", "letter.md", "waves.png", "waves.mp4"},
                 QStringList{"letter.md"}, QStringList{"horn.mp3"}, QStringList{"broken.png"}, QStringList{"waves.mp4"}})
            turns.append(QVariant::fromValue(turn(names)));
        Artifact building = artifact("gone", ArtifactKind::Book, "A book about the sea");
        building.progress = "Stage 2 of 5: write";
        const QList<Artifact> things{artifact("waves.png", ArtifactKind::Image), artifact("waves.mp4", ArtifactKind::Film, "Waves"),
            artifact("letter.md", ArtifactKind::Document), artifact("shop/index.html", ArtifactKind::Website, "The Shop"), building,
            artifact("horn.mp3", ArtifactKind::Speech)};
        QVariantList artifacts;
        for (const Artifact &thing : things)
            artifacts.append(QVariant::fromValue(thing));
        return {{"folder", folder.path()}, {"files", files}, {"turns", turns}, {"artifacts", artifacts},
            {"running", QVariant::fromValue(site(true))}, {"stopped", QVariant::fromValue(site(false))},
            {"starting", QVariant::fromValue(site(false, true))}};
    }

    QTemporaryDir folder;

private:
    void write(const QString &name, const QByteArray &text) const
    {
        Files::makeFolder(QFileInfo(file(name)).path());
        Files::write(file(name), text);
    }

    void picture(const QString &name, QSize size, const char *top, const char *bottom) const
    {
        QImage image(size, QImage::Format_RGB32);
        QLinearGradient gradient(0, 0, 0, size.height());
        gradient.setColorAt(0, top);
        gradient.setColorAt(1, bottom);
        QPainter painter(&image);
        painter.fillRect(image.rect(), gradient);
        painter.setBrush(Qt::white);
        painter.drawEllipse(QPoint(size.width() / 3, size.height() / 3), 80, 80);
        painter.end();
        image.save(file(name));
    }
};
