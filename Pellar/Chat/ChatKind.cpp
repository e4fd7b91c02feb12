#include "Chat/ChatKind.h"

#include "Chat/ChatLibrary.h"
#include "Sessions/Groups/TeamChats.h"

using Place = InboxPlace::Kind;

namespace {

struct Described {
    QString lead;

    ChatDescription operator()(const NewModelChat &chat) const
    {
        const QString partner = chat.model ? chat.model->name : "Pellar";
        return {.partner = partner, .partnerID = "model", .greeting = newChat(partner)};
    }
    ChatDescription operator()(const NewAgentChat &chat) const
    {
        const QString &partner = chat.agent.name;
        const ChatGreeting inProject{"bubble.left.fill",
            "A new thread with " + partner + " in " + (chat.project ? chat.project->name : QString()) +
                ". It works in the project's folder, with its brief and members. Type below to begin."};
        return {.title = chat.title,
            .partner = partner,
            .partnerID = (chat.project ? "project/" + chat.project->handle + '/' : QString()) + "agent/" + chat.agent.handle,
            .agent = chat.agent.handle,
            .project = chat.project ? chat.project->handle : QString(),
            .greeting = chat.project ? inProject : newChat(partner)};
    }
    ChatDescription operator()(const AgentsMainChat &chat) const
    {
        return {.title = "Main Chat",
            .partner = chat.agent.name,
            .agent = chat.agent.handle,
            .greeting = {"bubble.left.and.bubble.right.fill",
                "This is your main chat with " + chat.agent.name + ": one conversation that carries on, between just the two of you."},
            .place = {Place::AgentMain, chat.agent.handle},
            .carriesOn = true};
    }
    ChatDescription operator()(const TeamsChat &chat) const
    {
        const ChatGreeting main{
            "person.3.fill", "This is your main chat with " + chat.team.name + ": the one that carries on. Type below to begin."};
        const bool isMain = chat.id == TeamChats::mainID;
        return {.title = isMain ? "Main Chat" : QString(),
            .partner = chat.team.name,
            .partnerID = "team/" + chat.team.handle,
            .greeting = isMain ? main : newChat(chat.team.name),
            .place = placeOf(Place::TeamMain, Place::TeamChat, chat.team.handle, chat.id),
            .carriesOn = isMain,
            .isShared = true};
    }
    ChatDescription operator()(const ProjectsChat &chat) const
    {
        const QString who = lead.isEmpty() ? "its lead" : lead + ", who leads it here";
        return {.title = chat.id == TeamChats::mainID ? "Main Chat" : QString(),
            .partner = chat.project.name,
            .partnerID = "project/" + chat.project.handle,
            .project = chat.project.handle,
            .greeting = {"person.3.fill",
                "Everyone on " + chat.project.name + " is in this chat. What you say comes to " + who +
                    "; write @ and a handle to address a member or a team. Type below to begin."},
            .place = placeOf(Place::ProjectMain, Place::ProjectChat, chat.project.handle, chat.id),
            .carriesOn = chat.id == TeamChats::mainID,
            .isShared = true};
    }
    ChatDescription operator()(const SavedChat &chat) const
    {
        const QString partner = chat.info.agent.isEmpty() ? ChatLibrary::modelName(chat.info) : '@' + chat.info.agent;
        return {.title = chat.info.title,
            .partner = partner,
            .agent = chat.info.agent,
            .project = chat.info.project,
            .greeting = newChat(partner),
            .place = {Place::Session, chat.info.id}};
    }

private:
    static ChatGreeting newChat(const QString &partner)
    {
        return {"bubble.left.fill", "A new chat with " + partner + ". Type below to begin."};
    }
    static InboxPlace placeOf(Place main, Place beside, const QString &whose, const QString &id)
    {
        if (id == TeamChats::mainID)
            return {main, whose};
        return id.isEmpty() ? InboxPlace() : InboxPlace{beside, whose, id};
    }
};

}

ChatDescription ChatDescription::of(const ChatKind &kind, const QString &lead)
{
    return std::visit(Described{lead}, kind);
}
