#pragma once

#include "MediaVendors.h"
#include "Records/Workspace.h"
#include "Tools/ToolTest.h"

// Calls the tools for pictures, sound and clips with played vendors, in a workspace of the test's own.
class MediaToolTest : public ToolTest {
protected:
    MediaToolTest()
    {
        context.apiKey = [](const Model &) { return QString("key"); };
        context.models = path("models.json");
    }

    ToolOutput call(const QString &tool, const Json &input) const
    {
        return Workspaces::within(workspace, [&] { return ToolTest::call(tool, input); });
    }
    QByteArray contents(const QString &name) const { return Files::read(path(name)).value_or("none"); }
    QByteArray picture(int width, int height) const
    {
        return MediaVendors::made(
            {"-f", "lavfi", "-i", QString("testsrc2=size=%1x%2:rate=1").arg(width).arg(height), "-frames:v", "1"}, "png");
    }

    MediaVendors vendors;
    const Workspace workspace{.handle = "w", .folder = path("workspace")};
};
