#pragma once
#include <functional>
#include <string>
#include "commands/postgame/request/reviews.hpp"

// The short review that is made by itself when a match has ended.
namespace tarnivel::commands {

struct DebriefRun {
    const bridge::ServiceContext& context;
    Reviews& reviews;
    const ReviewRequestContext& player;  // once it's somebody else, the run ends without a word
    std::string locale;
    std::function<void(Json record)> publish;                     // for the card
    std::function<void(const char* event, Json details)> report;  // for the makers
};
// Waits for the match's official timeline, half a minute at most, then for the service. Returns when the card shows how
// it ended, or with the scope's end.
Result<> run_debrief(const Scope& scope, const DebriefRun& run);

}
