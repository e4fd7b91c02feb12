#pragma once

#include "Providers/ToolStep.h"
#include "Records/ProjectTask.h"
#include "Staff/Pages/ProfileReader.h"

// One row of what the side of a profile lists.
struct ProfileItem {
    Q_GADGET
    FIELD(QString, title)
    FIELD(QString, detail)
    FIELD(QString, symbol)
    FIELD(QString, help)
    FIELD(QDateTime, at) // of a tool step
    FIELD(QString, opens) // the skill's name, or the chat's ID; empty when there is nothing to open
public:
    static ProfileItem of(const ToolStep &step);
    static ProfileItem of(const ProjectTask &task);
    static QString standing(const ProjectTask &task); // "To do"

    // With how long ago it was.
    Q_INVOKABLE QString detailAt(const QDateTime &now) const;
    bool operator==(const ProfileItem &) const = default;
};

// What the side of an agent's, a team's or a project's page lists. It follows what is done in the open chats.
class ProfileSide : public ProfileReader {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QList<ProfileItem>, memory) // an agent's or a project's notes
    OBSERVED(QList<ProfileItem>, skills) // that an agent can use by itself
    OBSERVED(QList<ProfileItem>, activity) // the latest steps, the newest first
    OBSERVED(QList<ProfileItem>, tasks) // a project's, without their parts
    OBSERVED(QString, progress) // "2 of 5 done"; empty without tasks
    OBSERVED(QString, goal) // of the tasks

public:
    explicit ProfileSide(QObject *parent = nullptr);

    // What the record of an agent or a project says of it, each with its name.
    Q_INVOKABLE static QList<ProfileItem> facts(const QVariant &record);

protected:
    std::function<Show()> reading(const Whose &whose) override;
    void clear() override;

private:
    struct Read {
        QList<ProfileItem> memory{}, skills{}, activity{};
        TaskList tasks{};
    };
    static Read read(const Whose &whose);
    void show(const Read &read);
};
