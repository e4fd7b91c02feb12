#include "Tools/ToolContext.h"

#include "Records/Workspace.h"

HookEvent ToolContext::event(HookEvent::Kind kind, const QMap<QString, QString> &values) const
{
    QMap<QString, QString> all{
        {"agent", agent.isDefault() ? "plain" : '@' + agent.handle},
        {"session", session},
        {"folder", folder},
        {"model", model ? model->reference() : ""},
        {"project", project ? project->handle : ""},
        {"workspace", Workspaces::current().handle},
    };
    all.insert(values);
    return {kind, all};
}
