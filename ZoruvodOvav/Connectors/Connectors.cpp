/*
 * Gathers the built-in connectors and those of MCP servers, and narrows them to what an agent may
 * use. `all` joins the two, `available` filters them by the lists of agent, project and workspace,
 * and `named` finds one for a running session.
 */
#include "Connectors/Connectors.h"

#include "Connectors/Desktop/CalendarConnector.h"
#include "Connectors/Desktop/MailConnector.h"
#include "Connectors/Desktop/NotesConnector.h"
#include "Connectors/Desktop/NotificationsConnector.h"
#include "Connectors/Desktop/RemindersConnector.h"
#include "Connectors/Desktop/ShortcutsConnector.h"
#include "Connectors/Desktop/SpotlightConnector.h"
#include "Connectors/MCP/MCP.h"

static std::optional<Connector> called(const QString &name, const QList<Connector> &connectors)
{
    const auto found = std::ranges::find(connectors, name, &Connector::name);
    return found == connectors.end() ? std::nullopt : std::optional(*found);
}

QList<Connector> Connectors::builtIn()
{
    return {
        CalendarConnector::connector(),
        MailConnector::connector(),
        RemindersConnector::connector(),
        NotesConnector::connector(),
        ShortcutsConnector::connector(),
        SpotlightConnector::connector(),
        NotificationsConnector::connector(),
    };
}

QList<Connector> Connectors::all()
{
    QList<Connector> connectors = builtIn();
    // Servers are compared with this copy of the built-in ones, not with the growing list, so a
    // server loses only to a built-in connector of its name.
    const QList<Connector> own = connectors;
    for (const Connector &server : MCP::connectors())
        if (!called(server.name, own))
            connectors.append(server);
    return connectors;
}

QList<Connector> Connectors::available(const Agent &agent, const std::optional<Project> &project, const Workspace &workspace)
{
    QList<Connector> connectors = all();
    // Each list that is there removes what it doesn't name, so a connector has to be in all of
    // them. Lists of {mail, notes} and {notes} leave notes.
    for (const std::optional<QStringList> &names : {agent.connectors, project ? project->connectors : std::nullopt, workspace.connectors})
        if (names)
            connectors.removeIf([&](const Connector &connector) { return !names->contains(connector.name); });
    return connectors;
}

std::optional<Connector> Connectors::named(const QString &name, const ToolContext &context)
{
    const std::optional<Connector> given = called(name, context.connectors);
    const std::optional<Connector> fresh = called(name, available(context.agent, context.project, Workspaces::current()));
    // The fresh state is preferred, as a server may have changed since the session began; the
    // given one stays if it's no longer available.
    if (given)
        return fresh ? fresh : given;
    return fresh && fresh->kind == Connector::Kind::MCP ? fresh : std::nullopt; // listed since the session began
}

const ConnectorTool *Connectors::tool(const QString &name, const Connector &connector)
{
    const auto found = std::ranges::find(connector.tools, name, &ConnectorTool::name);
    // Points into `connector.tools`, so it's valid only while that connector lives and its list is
    // unchanged.
    return found == connector.tools.end() ? nullptr : &*found;
}
