#include "Assembly/AllTools.h"

#include "FileTools/EditFileTool.h"
#include "FileTools/FindFilesTool.h"
#include "FileTools/ReadFileTool.h"
#include "FileTools/SearchTextTool.h"
#include "FileTools/WriteFileTool.h"

template <class... Each>
static Tools::List each()
{
    return {std::make_shared<const Each>()...};
}

Tools::List allTools()
{
    return each<ReadFileTool, WriteFileTool, EditFileTool, FindFilesTool, SearchTextTool>();
}
