#pragma once

#include "MediaTools/VideoPlan.h"
#include "Providers/Media/XAIVideos.h"
#include "Tools/Shared/PaidWork.h"

// The clips that xAI has taken an order for and that no call has answered with: "clips.json" of each workspace. Each is fetched and saved,
// also when nobody waits for it any more and after the program was ended. The same call again gets it, and pays nothing.
namespace ClipOrders {

inline XAIVideos::Patience patience; // tests have less of it

// Whether this call was made before and has no answer yet.
bool isOpen(const QString &call);

// The clip's file, or what the call answers instead. Ends the call when it isn't what was judged.
PaidWork::Result get(const VideoPlan &plan, const ToolContext &context);

// What is known of a clip that a call has got.
struct Got {
    double cost = 0; // dollars
    bool isPriceKnown = false; // xAI has said what it cost
    bool wasOrdered = false; // by an earlier call
};
Got got(const VideoPlan &plan, const ToolContext &context);
// The call has answered with it.
void answered(const QString &call);

// To be called when the program starts: goes on with what an earlier run has ordered, in all workspaces.
void settle(const std::function<QString(const Model &)> &apiKey);

}
