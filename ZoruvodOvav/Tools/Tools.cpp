#include "Tools/Tools.h"

static Tools::List &held()
{
    static Tools::List tools;
    return tools;
}

void Tools::handOver(List tools)
{
    held() = std::move(tools);
}

const Tools::List &Tools::all()
{
    return held();
}

QList<ToolDefinition> Tools::definitions()
{
    QList<ToolDefinition> definitions;
    for (const std::shared_ptr<const Tool> &tool : all())
        definitions.append(tool->definition());
    return definitions;
}

const Tool *Tools::tool(const QString &name)
{
    for (const std::shared_ptr<const Tool> &tool : all())
        if (tool->definition().name == name)
            return tool.get();
    return nullptr;
}
