#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the check of one rule's conditions found out in one tick; its text speaks of it.
struct RuleMatchDetails {
    std::optional<double> return_seconds;  // until a player is back in lane
    std::optional<double> game_time;
    std::optional<double> current_gold;
    std::optional<std::string> objective;  // "dragon", "elder", "baron", "herald", "voidgrubs" or "scuttle"
    std::optional<std::string> matched_event_key;
    Json params = Json::object();
    Json metrics = Json::object();  // the same for all rules of a tick; what isn't known has no member
    std::optional<Json> matched_player, matched_item, jungle_call;
};

}
