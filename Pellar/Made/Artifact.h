#pragma once

#include "Made/ArtifactKind.h"
#include "Made/MadeFile.h"
#include "Records/Creation.h"

// One stage of a creation.
struct ArtifactStage {
    Q_GADGET
    FIELD(QString, name)
    FIELD(QDateTime, finished) // invalid before it is
public:
    bool operator==(const ArtifactStage &) const = default;
};

// Something that agents made and a person may want to open again: a creation, or a file.
struct Artifact {
    Q_GADGET
    FIELD(QString, id) // the creation's folder, or the file
    FIELD(QString, title)
    FIELD(ArtifactKind::Value, kind)
    FIELD(QDateTime, at)
    OPTIONAL_FIELD(Creation, creation)
    FIELD(QString, project) // the name of the one that the creation lies in, or empty
    FIELD(QString, file) // what is opened, or empty
    FIELD(QString, forWord) // the same document as a Word file, or empty
    FIELD(QString, session) // the chat that it came from: "main" for any main chat, and empty when it isn't kept
    FIELD(QString, progress) // "Stage 2 of 5: Write" while it is made, or empty
    FIELD(QList<ArtifactStage>, stages)
    FIELD(QString, partOf) // the title of the creation that holds the file, or empty
    Q_PROPERTY(QString folder READ folder)
    Q_PROPERTY(QString fileName READ fileName)
    Q_PROPERTY(QString dragged READ dragged)
    Q_PROPERTY(QString kindTitle READ kindTitle)
    Q_PROPERTY(QString symbol READ symbol)
    Q_PROPERTY(bool isPlayed READ isPlayed)
    Q_PROPERTY(bool isManyFiles READ isManyFiles)
public:
    // What stands for a made file: one of those that are known, or a new one.
    static Artifact of(const MadeFile &file, const QString &tool, const QList<Artifact> &known, const QDateTime &made = {});

    QString folder() const; // that holds it
    // Under which the user knows the file. An earlier version lies in a copy with a name of its own.
    QString fileName() const { return creation ? file.section('/', -1) : title; }
    QString dragged() const; // the file or folder that is dragged out, or empty
    QString kindTitle() const { return ArtifactKind::title(kind); }
    QString symbol() const { return ArtifactKind::symbol(kind); }
    bool isPlayed() const { return ArtifactKind::isPlayed(kind); }
    bool isManyFiles() const { return ArtifactKind::isManyFiles(kind); }
    bool operator==(const Artifact &) const = default;
};
