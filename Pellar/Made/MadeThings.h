#pragma once

#include "Made/Artifacts.h"
#include "Made/MadeThing.h"

// What one turn of a chat made, or what it made for a creation: for a card, which shows one of them large.
class MadeThings : public ArtifactsFollower {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ChatMade made MEMBER made_ NOTIFY changed)
    Q_PROPERTY(MadeListing listing MEMBER listing_ NOTIFY changed) // in its place: a creation and what the whole chat made for it
    Q_PROPERTY(QString chosen MEMBER chosen_ NOTIFY changed) // the ID of the one that the user picked
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT) // of MadeThing
    OBSERVED(int, count)
    OBSERVED(int, pieces) // finished creations among them
    OBSERVED(int, place) // of the one that is shown, from 1
    OPTIONAL_OBSERVED(MadeThing, shown)

public:
    explicit MadeThings(QObject *parent = nullptr) : ArtifactsFollower(parent) { }

    Rows<MadeThing, &MadeThing::id> *rows() { return &rows_; }

protected:
    void update(const QList<Artifact> &known) override;

private:
    ChatMade made_;
    MadeListing listing_;
    QString chosen_;
    Rows<MadeThing, &MadeThing::id> rows_;
};
