#include "Sessions/OutsideHooks.h"

#include "Sessions/SessionConversations.h"
#include "Tools/Hooks.h"

void Hooks::fireOutsideSession(
    HookEvent::Kind kind, const Agent &agent, const QString &folder, const QMap<QString, QString> &values, const ToolContext &context)
{
    ToolContext own = context;
    own.agent = agent;
    own.folder = folder;
    own.hooks = load(file()).hooks;
    own.conversations = std::make_shared<SessionConversations>(
        SessionConversations::New{.chain = {""}, .folder = folder, .store = SessionStore(), .agentsFolder = Agents::folder()});
    fire(kind, values, own);
}

RecordEvents Hooks::recordEvents(const ToolContext &context)
{
    const auto ofAgent = [context](HookEvent::Kind kind) {
        return [context, kind](const Agent &agent) {
            fireOutsideSession(kind, agent, agent.folder.value_or(QDir::homePath()),
                {{"name", agent.name}, {"role", agent.role}, {"agent_folder", agent.file ? agent.file->section('/', 0, -2) : QString()}},
                context);
        };
    };
    const auto ofProject = [context](HookEvent::Kind kind) {
        return [context, kind](const Project &project) {
            ToolContext own = context;
            own.project = project;
            fireOutsideSession(kind, Agent::plain(), project.folder, {{"name", project.name}}, own);
        };
    };
    return {.agentMade = ofAgent(HookEvent::Kind::AgentCreate),
        .agentGoes = ofAgent(HookEvent::Kind::AgentDelete),
        .projectMade = ofProject(HookEvent::Kind::ProjectCreate),
        .projectGoes = ofProject(HookEvent::Kind::ProjectDelete)};
}
