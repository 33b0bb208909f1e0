#pragma once
#include <optional>
#include <string>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::draft {

// Names the player whose profile was chosen for advice; none while nobody is.
std::optional<std::string> selected_player_context(const bridge::ServiceContext& context);

// What advice last knew of that player: an area of the bridge's state
struct SelectedPlayerAdvice {
    std::string key;
    TimePoint stored_at;
    Json context;
};

// What advice may know of that player in this match; null when it isn't his.
Json build_selected_context(const std::string& selected, const Json& client_context, const Json& summoner);

}
