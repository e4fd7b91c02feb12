#pragma once

#include "Tools/Tool.h"

// Reads a page, a PDF or a text file of the internet, or keeps a picture of it.
class WebFetchTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "WebFetch"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool bringsOutsideContent(const ToolInput &, const ToolContext &) const override { return true; }
    bool isLookup(const ToolInput &input) const override;

    // To read a page of the web, wherever it is shown.
    static PermissionRequest request(const QUrl &address);
};
