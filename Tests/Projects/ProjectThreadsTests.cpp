#include "Asked.h"
#include "Failing.h"
#include "Projects/ProjectCandidates.h"
#include "Projects/ProjectThreads.h"
#include "Records/ProjectMembership.h"
#include "Sessions/Sessions.h"
#include "Sessions/Turns/TurnAsGuest.h"
#include "Staff/MemberList.h"

#include <QDir>

class ProjectThreadsTest : public Sessions {
protected:
    ProjectThreadsTest()
    {
        within([] { People::create({.name = "Cleo", .handle = "cleo"}, People::folder()); });
        EXPECT_TRUE(eventually([&] { return projects->isRead(); }));
    }
    static bool rests(const Conversation *chat)
    {
        return eventually([&] { return !chat->isBusy(); });
    }
    Project add(const QString &name)
    {
        return Asked([&](Outcome *outcome) { projects->add(name, "", "", outcome); }).result.value<Project>();
    }

    ProjectThreads threads{place};
    ProjectRoster *projects = threads.projects();
};

TEST_F(ProjectThreadsTest, PutsPeopleOnAProjectWithTheirParts)
{
    EXPECT_EQ(add("Café site").handle, "cafe-site");
    EXPECT_EQ(add("Café site").handle, "cafe-site-2");
    const Asked joining([&](Outcome *outcome) {
        projects->addMembers({"cleo", "ada", "nobody"}, {{"ada", "writes\nall"}}, "cafe-site", outcome);
    });
    EXPECT_EQ(joining.trouble, "There's no agent or person called @nobody."); // those before are on it
    const Project project = *projects->project("cafe-site");
    EXPECT_EQ(project.lead, "ada");
    EXPECT_EQ(project.member("ada")->part, "writes all");

    Personnel personnel(place);
    ASSERT_TRUE(eventually([&] { return personnel.agents()->isRead() && personnel.people()->isRead(); }));
    ProjectCandidates candidates;
    candidates.setPersonnel(&personnel);
    candidates.setProject(*projects->project("cafe-site-2"));
    candidates.set_wanted("cl EO");
    ASSERT_EQ(candidates.rows()->rowCount(), 1);
    EXPECT_EQ(candidates.rows()->rows().first().name, "Cleo");
    candidates.setProject(project);
    EXPECT_EQ(candidates.handles(), QStringList());
    MemberList members;
    members.setPersonnel(&personnel);
    members.setWhose(QVariant::fromValue(project));
    EXPECT_EQ(members.rows()->rows().first().handle, "ada");
}

TEST_F(ProjectThreadsTest, EndsAllWorkInAProjectBeforeItGoes)
{
    const Project project = add("Site");
    const Agent own = within([&] {
        Agents::create({.name = "Own", .handle = "own", .brain = Local::placeholder()}, Agents::folder());
        return Projects::chain("own", project, Agents::folder());
    });
    for (const Project &one : {project, add("Book")})
        within([&] { Projects::chain("ada", one, Agents::folder()); });
    Personnel personnel(place);
    ASSERT_TRUE(eventually([&] { return personnel.agents()->isRead(); }));
    personnel.toggleAgent("ada");
    const QPointer<Conversation> adas = personnel.tabs()->mainChat();
    const Asked warning([&](Outcome *outcome) { projects->findRemovalWarning(project, outcome); });
    EXPECT_TRUE(warning.result.toString().endsWith(" Also removed: 1 agent of its own.")) << warning.result.toString().toStdString();

    threads.choose("site");
    ASSERT_TRUE(eventually([&] { return threads.canBegin(); }));
    const auto saved = [&] { return within([] { return SessionStore().list(); }); };
    threads.newThread();
    threads.tabs()->shown()->send("Hello");
    ASSERT_TRUE(eventually([&] { return !saved().isEmpty(); }));
    threads.newThread();
    Conversation *thread = threads.tabs()->shown();
    thread->send("slow");
    ASSERT_TRUE(eventually([&] { return thread->live() && thread->live()->isRunning(); }));
    std::atomic<bool> isAsked = false;
    Task asked([&] { // in a chat that no window shows
        return turnAsGuest(own, [&] {
            isAsked = true;
            sleepFor(std::chrono::hours(1));
            return TurnResult();
        });
    });
    ASSERT_TRUE(eventually([&] { return isAsked.load(); }));
    const Asked removal([&](Outcome *outcome) { projects->remove(*projects->project("site"), outcome); });
    EXPECT_EQ(removal.trouble, "");
    EXPECT_EQ(failure([&] { asked.get(); }), "@own was removed while it worked on this.");
    EXPECT_EQ(threads.chosen(), "");
    waitInVain();
    EXPECT_FALSE(QDir(project.ownFolder()).exists());
    EXPECT_FALSE(QDir(workspace.filePath("agents/own")).exists());
    EXPECT_TRUE(saved().isEmpty());
    EXPECT_TRUE(adas); // she has another project

    // The user puts it back.
    const QDir trash(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files");
    const QFileInfoList removed = trash.entryInfoList({"site*"}, QDir::Dirs, QDir::Time);
    ASSERT_FALSE(removed.isEmpty());
    ASSERT_TRUE(QDir().rename(removed.first().filePath(), project.ownFolder()));
    projects->refresh();
    ASSERT_TRUE(eventually([&] { return projects->project("site").has_value(); }));
    QStringList titles;
    for (const SessionInfo &thread : within([&] { return SessionStore().list(project); }))
        titles.append(thread.title);
    EXPECT_TRUE(titles.contains("Hello")) << qPrintable(titles.join(", "));
    EXPECT_FALSE(QDir(project.ownFolder() + "/threads").exists());
}
