#include "Assembly/AllTools.h"

#include "AgentTools/SkillTool.h"
#include "FileTools/EditFileTool.h"
#include "FileTools/FindFilesTool.h"
#include "FileTools/ReadFileTool.h"
#include "FileTools/SearchTextTool.h"
#include "FileTools/WriteFileTool.h"
#include "WebTools/WebFetchTool.h"
#include "WorkTools/DateTimeTool.h"
#include "WorkTools/TerminalTool.h"

template <class... Each>
static Tools::List each()
{
    return {std::make_shared<const Each>()...};
}

Tools::List allTools()
{
    return each<DateTimeTool, TerminalTool, ReadFileTool, WriteFileTool, EditFileTool, WebFetchTool, SkillTool, FindFilesTool,
        SearchTextTool>();
}
