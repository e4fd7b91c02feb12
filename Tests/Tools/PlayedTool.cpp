#include "Tools/PlayedTool.h"

#include "Platform/Json.h"
#include "WorkTools/TerminalTool.h"

std::optional<PermissionRequest> PlayedTool::forCommand(const QString &line)
{
    return TerminalTool().permissionRequest(ToolInput(QString::fromUtf8(JsonText::compact({{"command", line}}))), {});
}
