#pragma once

#include "Permissions/Permissions.h"
#include "Records/UsageRecord.h"
#include "Tools/BrowserHost.h"
#include "Tools/Connector.h"
#include "Tools/QuestionTurns.h"
#include "Tools/SecondOpinionMaterial.h"

// Where the user reads a session's replies.
enum class ReplyDisplay { Terminal, Markdown };

// What whoever starts a session gives it, for its tools and for the sessions that it starts in turn. Copies share what is held by pointer.
// The functions block, and may be called from any thread.
struct CallerContext {
    std::shared_ptr<Permissions> permissions{};
    std::function<ApprovalAnswer(const ApprovalRequest &)> ask{}; // tools ask with a `UserQuestion`
    std::shared_ptr<QuestionTurns> questions = std::make_shared<QuestionTurns>();
    std::function<QString(const Model &)> apiKey{}; // absent where no key can be looked up; throws a `Failure`
    int threadDepth = 0; // 0 for a session that the user began
    QList<Connector> connectors{};
    std::function<QString(const SecondOpinion::Material &, const Model &)> askReviewer{};
    std::optional<UsageRecord> usage{};
    std::optional<QString> models{}; // the added models' file, when it isn't the data folder's
    bool offers = false; // a tool may offer the user a model that a task needs
    ReplyDisplay replies = ReplyDisplay::Terminal;
    std::shared_ptr<BrowserHost> browser{};
    QString routine{}; // whose run the session is
};
