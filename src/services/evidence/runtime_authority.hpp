#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// Where the facts of a decision come from and how far they can be trusted, in one record that goes with it.
namespace tarnivel::evidence {

// What is known for a jungler besides; null where there is nothing
struct JungleAuthorities {
    const Json& lane_pressure;
    const Json& visual_model;
    const Json& runtime_evidence;
    const Json& champions;
    const Json& runes;
    const Json& enemy_jungle_tracking;
    const Json& live_state;
    const Json& live_verdict;
    const Json& team_state;
    const Json& objectives;
    const Json& status;
};

struct RuntimeAuthorityInput {
    const Json& client_context;  // with the match context, both teams and their lanes
    const Json& visual_evidence;
    Json self_resource_frame;
    std::string_view role;
    double game_time = 0;
    std::optional<std::int64_t> game_id;
    const JungleAuthorities* jungle = nullptr;
};
Json build_runtime_authority_summary(const RuntimeAuthorityInput& input);
void attach_runtime_authority_frame(Json& payload, const Json& summary);

}
