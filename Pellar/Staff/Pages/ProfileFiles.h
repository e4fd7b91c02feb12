#pragma once

#include "Made/Artifact.h"
#include "Platform/Rows.h"
#include "Sessions/Saved/SessionInfo.h"
#include "Staff/Pages/ProfileReader.h"

// What an agent, a team or a project made, and a project's threads.
class ProfileFiles : public ProfileReader {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractItemModel *files READ files CONSTANT) // of Artifact, the newest first
    OBSERVED(QList<SessionInfo>, threads) // the latest first

public:
    using ProfileReader::ProfileReader;

    Rows<Artifact, &Artifact::id> *files() { return &files_; }

protected:
    std::function<Show()> reading(const Whose &whose) override;
    void clear() override;

private:
    Rows<Artifact, &Artifact::id> files_;
};
