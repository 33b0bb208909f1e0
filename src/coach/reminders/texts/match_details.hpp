#pragma once
#include <optional>
#include <string>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// What the check of one rule's conditions found out in one tick; its text speaks of it. A view: the documents must
// outlive it.
struct RuleMatchDetails {
    static inline const Json none;
    const Json& params = none;   // null when no condition had anything to tell
    const Json& metrics = none;  // the same for all rules of a tick; what isn't known has no member
    const LivePlayer* matched_player = nullptr;
    const LiveItem* matched_item = nullptr;
    const Json* jungle_call = nullptr;

    std::optional<double> return_seconds;  // until a player is back in lane
    std::optional<double> game_time;
    std::optional<double> current_gold;
    std::optional<std::string> objective;  // "dragon", "elder", "baron", "herald", "voidgrubs" or "scuttle"
};

}
