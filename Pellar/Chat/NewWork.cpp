#include "Chat/NewWork.h"

#include "AIs/ChosenModel.h"
#include "Records/Workspace.h"

ChatKind newWork()
{
    const QList<Agent> agents = Agents::discover().agents;
    const auto chief = std::ranges::find(agents, true, &Agent::isChiefOfStaff);
    return chief == agents.end() ? ChatKind(NewModelChat{.model = ChosenModel::current()}) : ChatKind(NewAgentChat{.agent = *chief});
}

QString filesFolder(const ChatKind &newWork)
{
    const auto *chief = std::get_if<NewAgentChat>(&newWork);
    return chief && chief->agent.folder ? *chief->agent.folder : Workspaces::current().files();
}
