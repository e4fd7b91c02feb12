#pragma once

#include "Made/Artifact.h"

// What one turn of a chat made: files, and creations that it began or went on with.
struct ChatMade {
    Q_GADGET
public:
    struct Item {
        MadeFile file;
        QString tool; // the label of the one that made it
        QString summary; // what the tool said
        bool isWrittenOver = false; // what somebody else had made of the file before
        bool operator==(const Item &) const = default;
    };
    FIELD(int, id) // of the step that made the first
    QList<Item> items{};
    FIELD(QStringList, creations) // by their handles
    FIELD(QString, folder) // in which the chat works
public:
    bool operator==(const ChatMade &) const = default;
};

// One made thing as a chat shows it: a file, or the finished piece of a creation.
struct MadeThing {
    Q_GADGET
    FIELD(QString, id) // where its file lies, or the copy of what was written over
    FIELD(MadeFile, file)
    FIELD(QString, tool) // empty for a piece of a creation
    FIELD(QString, title)
    FIELD(QString, caption)
    FIELD(Artifact, artifact) // what stands for it on its page
    FIELD(bool, isPiece) // of the creation that `artifact` is
    Q_PROPERTY(QString dragged READ dragged)
public:
    // Nothing while the creation is still being made.
    static std::optional<MadeThing> piece(const Artifact &creation);
    // The pieces of creations come first.
    static QList<MadeThing> of(const ChatMade &made, const QList<Artifact> &known);
    // The one that is shown first.
    static std::optional<MadeThing> leading(const QList<MadeThing> &things);

    // The file or folder that is dragged out, or empty.
    QString dragged() const { return isPiece ? artifact.dragged() : file.content(); }
    bool operator==(const MadeThing &) const = default;
};

// One entry of the list of all that a chat made: a file, or a creation with its piece and the chat's files in its folder.
struct MadeListing {
    Q_GADGET
    FIELD(QString, id)
    FIELD(MadeByStep, made) // when there is no creation
    OPTIONAL_FIELD(Artifact, creation)
    FIELD(QList<MadeThing>, things)
public:
    // `made` comes with the newest first, `worked` names the creations that the chat worked on, and `folder` is where it works. Asks the
    // disk: never on the main thread.
    static QList<MadeListing> listed(
        const QList<MadeByStep> &made, const QStringList &worked, const QString &folder, const QList<Artifact> &known, MadeAge::Value age);
    bool operator==(const MadeListing &) const = default;
};
