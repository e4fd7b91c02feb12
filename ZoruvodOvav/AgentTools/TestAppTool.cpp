#include "AgentTools/TestAppTool.h"

#include "Creations/Kinds/Apps/Apps.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Tools/Shared/CreationTools.h"

const ToolDefinition &TestAppTool::definition() const
{
    static const ToolDefinition definition{.name = "test_app",
        .description = "Run the UI tests of an app you're building (a creation made with the app blueprint): the tests in its AppUITests "
                       "folder, which start the app and click, type and look at what's on screen, as a person would. It's how you find out "
                       "whether the app works when it's used, which view_app can't show. It takes seconds: run it after each change, then "
                       "fix what it reports and run it again. Returns what failed, each with its test, file and line, or that all passed.",
        .inputSchema = R"json({"type": "object", "properties": {
"creation": {"type": "string", "description": "The creation's handle, e.g. habits"}
}, "required": ["creation"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

QString TestAppTool::summary(const ToolInput &input) const
{
    return input.text("creation");
}

std::optional<PermissionRequest> TestAppTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    return CreationTools::requestToRunApp(summary(input), context);
}

ToolOutput TestAppTool::run(const ToolInput &input, const ToolContext &context) const
{
    const auto found = CreationTools::find(summary(input), context);
    if (const auto *refusal = std::get_if<ToolOutput>(&found))
        return *refusal;
    const auto &[creation, blueprint] = std::get<CreationTools::Found>(found);
    if (!blueprint.makesApps())
        return ToolOutput::refused(creation.title + " isn't an app (it was made with the " + blueprint.name + " blueprint).", "Not an app");
    context.holdTo(CreationTools::appRequest(creation.handle, context));
    try {
        StageChecks::object("app.json", creation.folder);
    } catch (const Failure &) {
        return ToolOutput::refused(creation.title + " has no app.json yet: its design comes first.", "No design yet");
    }
    context.report({AgentEvent::Status{"Using the app"}});
    const QStringList problems = Apps::usedProblems(creation.folder);
    if (!problems.isEmpty())
        return ToolOutput::refused(problems.join('\n'), "Tests failed");
    return {.text = "The app's UI tests passed. They show that what they do works; say to the user what they don't cover.",
        .summary = "Tests passed"};
}
