#pragma once

#include "Tools/Tool.h"

// Works the browser beside the chat, as the user, and keeps the user's bookmarks.
class UseBrowserTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Browser"; }
    // A page is opened under the rules for reading the web. To click and type on a site as the user is asked about once in a session.
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool bringsOutsideContent(const ToolInput &, const ToolContext &) const override { return true; }

    // What a call asks of the browser. Fails with a `BrowserTrouble` for what the model has to put right.
    static BrowserRequest request(const ToolInput &input);
};
