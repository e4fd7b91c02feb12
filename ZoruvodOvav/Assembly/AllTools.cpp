/*
 * Builds the one list of tools that the program hands to its agents. `allTools` names the tool
 * classes as template arguments, and `each` makes one object of each and puts them into a list in
 * the same order. The objects are const and held by shared pointers, so whoever gets the list
 * shares them, and what a tool must remember between runs can't stand in plain members of it. Each
 * call of `allTools` makes new objects. A new tool needs its header among the includes and its
 * name in the list.
 */
#include "Assembly/AllTools.h"

#include "AgentTools/AskAgentTool.h"
#include "AgentTools/ConnectorTools.h"
#include "AgentTools/CreateAgentTool.h"
#include "AgentTools/FinishStageTool.h"
#include "AgentTools/OpenCreationTool.h"
#include "AgentTools/ReviseCreationTool.h"
#include "AgentTools/SearchChatTool.h"
#include "AgentTools/SendDronesTool.h"
#include "AgentTools/SkillTool.h"
#include "AgentTools/StartCreationTool.h"
#include "AgentTools/TellMainChatTool.h"
#include "AgentTools/TestAppTool.h"
#include "AgentTools/ViewAppTool.h"
#include "FileTools/EditFileTool.h"
#include "FileTools/FindFilesTool.h"
#include "FileTools/ReadDocumentTool.h"
#include "FileTools/ReadFileTool.h"
#include "FileTools/SearchTextTool.h"
#include "FileTools/WriteFileTool.h"
#include "KnowledgeTools/ManageBundleTool.h"
#include "KnowledgeTools/ReadKnowledgeTool.h"
#include "KnowledgeTools/RemoveKnowledgeTool.h"
#include "KnowledgeTools/SearchKnowledgeTool.h"
#include "KnowledgeTools/WriteKnowledgeTool.h"
#include "MediaTools/GenerateMusicTool.h"
#include "MediaTools/GenerateSpeechTool.h"
#include "MediaTools/GenerateVideoTool.h"
#include "MediaTools/HearAudioTool.h"
#include "MediaTools/ImageMakingTools.h"
#include "MediaTools/ViewImageTool.h"
#include "MediaTools/ViewVideoTool.h"
#include "WebTools/UseBrowserTool.h"
#include "WebTools/ViewPageTool.h"
#include "WebTools/WebFetchTool.h"
#include "WorkTools/AssignTasksTool.h"
#include "WorkTools/DateTimeTool.h"
#include "WorkTools/OrganizeTool.h"
#include "WorkTools/PlanTasksTool.h"
#include "WorkTools/ReadTasksTool.h"
#include "WorkTools/RoutineTool.h"
#include "WorkTools/ServiceTools.h"
#include "WorkTools/SplitTaskTool.h"
#include "WorkTools/StartThreadTool.h"
#include "WorkTools/TerminalTool.h"
#include "WorkTools/UpdateTaskTool.h"

// Makes one object per type and keeps the order in which the types are written. Each type has to
// be constructible without arguments and convertible to what `Tools::List` holds, or this doesn't
// compile. `each<A, B>()` gives a list of two: first an A, then a B.
template <class... Each>
static Tools::List each()
{
    // The pack is expanded within braces, where C++ evaluates from left to right, so the tools are
    // also constructed in the order of the list.
    return {std::make_shared<const Each>()...};
}

// The order here is the order of the result, so moving a line changes what models read first. A
// type named twice would be made twice.
Tools::List allTools()
{
    // One a line, so that work side by side doesn't meet here.
    // clang-format off
    return each<
        DateTimeTool,
        TerminalTool,
        ReadFileTool,
        WriteFileTool,
        EditFileTool,
        WebFetchTool,
        UseBrowserTool,
        SkillTool,
        UseConnectorTool,
        CallConnectorTool,
        StartCreationTool,
        OpenCreationTool,
        FinishStageTool,
        ReviseCreationTool,
        StartServiceTool,
        StopServiceTool,
        ReadServiceTool,
        ViewPageTool,
        GenerateVideoTool,
        ViewVideoTool,
        ViewAppTool,
        TestAppTool,
        GenerateSpeechTool,
        GenerateMusicTool,
        HearAudioTool,
        FindFilesTool,
        SearchTextTool,
        ReadDocumentTool,
        PlanTasksTool,
        SplitTaskTool,
        AssignTasksTool,
        UpdateTaskTool,
        ReadTasksTool,
        GenerateImageTool,
        EditImageTool,
        ViewImageTool,
        AskAgentTool,
        CreateAgentTool,
        SendDronesTool,
        SearchKnowledgeTool,
        ReadKnowledgeTool,
        WriteKnowledgeTool,
        RemoveKnowledgeTool,
        ManageBundleTool,
        SearchChatTool,
        TellMainChatTool,
        RoutineTool,
        OrganizeTool,
        StartThreadTool>();
    // clang-format on
}
