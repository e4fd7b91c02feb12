#pragma once

#include "Sessions/Saved/HeldSession.h"
#include "Tools/ToolContext.h"

// Makes room in a session: a summary takes the place of the conversation, or of a main chat's older part.
class Folding {
public:
    Folding(HeldSession &chat, const ToolContext &context, const OnEvent &onEvent);

    // The reason is for the user's hooks. Fails when the model gives no summary: then the conversation is as it was.
    void run(const QString &reason);

    // The user reads the answer that came before. Steps shown after it would take it into their card, as something said on the way.
    static OnEvent withoutSteps(const OnEvent &onEvent);

private:
    void runBeforeSummary(const QString &skill) const;
    void keepWhatLasts() const;
    ProviderReply summarize(std::optional<Compaction::Mark> &fold) const;
    void putSummary(const ProviderReply &summary, const std::optional<Compaction::Mark> &fold);
    void renewInstructions();

    HeldSession &chat_;
    ToolContext context_;
};
