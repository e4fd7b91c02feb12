/*
 * Declares two image tools that share one implementation. The base class carries the permission,
 * preparation, summary and run steps, while the two subclasses add a definition each and pass a
 * flag that tells the base which of them it is.
 */
#pragma once

#include "Tools/Tool.h"

// What drawing a picture and changing one have in common.
class ImageTool : public Tool {
public:
    explicit ImageTool(bool isEdit) : isEdit_(isEdit) { }

    QString label() const override { return "Image"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    void prepare(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;

private:
    // Fixed at construction: false for generating, true for editing.
    const bool isEdit_;
};

class GenerateImageTool : public ImageTool {
public:
    GenerateImageTool() : ImageTool(false) { }
    const ToolDefinition &definition() const override;
};

class EditImageTool : public ImageTool {
public:
    EditImageTool() : ImageTool(true) { }
    const ToolDefinition &definition() const override;
};
