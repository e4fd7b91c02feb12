#include "Staff/Pages/ProfileFiles.h"

#include "Made/ArtifactSearch.h"
#include "Made/Artifacts.h"
#include "Sessions/AllChats/Activity.h"

static constexpr qsizetype most = 12;

std::function<ProfileReader::Show()> ProfileFiles::reading(const Whose &whose)
{
    return [this, whose]() -> Show {
        constexpr qsizetype all = std::numeric_limits<qsizetype>::max();
        QList<ToolStep> steps;
        QList<SessionInfo> threads;
        QString folder = Creations::folder();
        if (const auto *agent = std::get_if<Agent>(&whose))
            steps = Activity::ofAgent(*agent, Artifacts::tools(), all, SessionStore());
        if (const auto *team = std::get_if<Team>(&whose))
            steps = Activity::ofTeam(*team, Artifacts::tools(), all);
        if (const auto *project = std::get_if<Project>(&whose)) {
            steps = Activity::ofProject(*project, Artifacts::tools(), all, SessionStore());
            threads = SessionStore().list(*project);
            folder = Creations::folder(*project);
        }
        return [this, files = Artifacts::madeBy(steps, folder, ArtifactSearch::gather(), most), threads] {
            files_.show(files);
            set_threads(threads);
        };
    };
}

void ProfileFiles::clear()
{
    files_.show({});
    set_threads({});
}
