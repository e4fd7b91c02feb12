#pragma once

#include "Assembly/AllTools.h"
#include "Platform/Files.h"
#include "Platform/Json.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

// Calls tools as a model does, in a session's folder of the test's own. Every question is answered with `answer`.
class ToolTest : public testing::Test {
protected:
    ToolTest()
    {
        Tools::handOver(allTools());
        context.permissions = std::make_shared<Permissions>(Permissions::Rules{.canAsk = true});
        context.folder = folder;
        context.ask = [this](const ApprovalRequest &request) {
            asked.append(request);
            return answer;
        };
    }
    ~ToolTest() override { Tools::handOver({}); }

    ToolOutput call(const QString &tool, const Json &input) const
    {
        return Tools::run({"", tool, QString::fromUtf8(JsonText::ordered(input))}, context);
    }

    QString path(const QString &name) const { return folder + '/' + name; }
    void write(const QString &name, const QByteArray &contents) const
    {
        Files::makeFolder(QFileInfo(path(name)).path());
        Files::write(path(name), contents);
    }

private:
    const QTemporaryDir place_;

protected:
    const QString folder = Files::resolved(place_.path());
    ToolContext context;
    ApprovalAnswer answer{ApprovalAnswer::Yes()};
    QList<ApprovalRequest> asked;
};
