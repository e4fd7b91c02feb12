#include "Staff/Pages/ProfileReader.h"

#include "Platform/Trouble.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

ProfileReader::ProfileReader(QObject *parent) : QObject(parent)
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::arranged, this, [this] {
        if (isSeen_)
            refresh();
    });
}

static ProfileReader::Whose recordIn(const QVariant &value)
{
    if (value.canConvert<Agent>())
        return value.value<Agent>();
    if (value.canConvert<Person>())
        return value.value<Person>();
    if (value.canConvert<Team>())
        return value.value<Team>();
    if (value.canConvert<Project>())
        return value.value<Project>();
    return {};
}

static QString handleOf(const ProfileReader::Whose &whose)
{
    return std::visit(
        [](const auto &record) {
            if constexpr (std::is_same_v<std::decay_t<decltype(record)>, std::monostate>)
                return QString();
            else
                return record.handle;
        },
        whose);
}

QVariant ProfileReader::whose() const
{
    return std::visit(
        [](const auto &record) {
            if constexpr (std::is_same_v<std::decay_t<decltype(record)>, std::monostate>)
                return QVariant();
            else
                return QVariant::fromValue(record);
        },
        whose_);
}

void ProfileReader::setWhose(const QVariant &value)
{
    const Whose whose = recordIn(value);
    if (whose == whose_)
        return;
    if (whose.index() != whose_.index() || handleOf(whose) != handleOf(whose_)) {
        clear();
        set_isRead(false);
    }
    whose_ = whose;
    emit whoseChanged();
    refresh();
}

void ProfileReader::setWorkspace(const QVariant &workspace)
{
    workspace_ = workspace;
    refresh();
}

void ProfileReader::setIsSeen(bool isSeen)
{
    if (std::exchange(isSeen_, isSeen) < isSeen)
        refresh();
}

void ProfileReader::refresh()
{
    if (whose_.index() == 0) {
        reading_ = {};
        return;
    }
    const Workspace workspace = workspace_.canConvert<Workspace>() ? workspace_.value<Workspace>() : Workspaces::shown();
    reading_ = Errand([workspace, read = reading(whose_)] { return Workspaces::within(workspace, read); },
        [this](std::future<Show> found) {
            troubleWith([&] { found.get()(); });
            set_isRead(true);
        });
}
