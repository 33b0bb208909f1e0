#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Who plays which lane can come from the running game itself or only from the draft. What is sent to the backend, and
// advice about one lane, need the former, and all ten players.
namespace tarnivel::coach {

inline constexpr std::array<std::string_view, 5> CANONICAL_ROLES = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
inline constexpr std::string_view official_in_game = "official_in_game";

struct LaneAuthorityCheck {
    std::string lane_authority, schema, match_source;
    std::string missing_own_roles, missing_enemy_roles;  // joined by ","
    std::optional<std::string_view> reason;              // none when the lanes are official and complete
    bool own_lanes_complete = false, enemy_lanes_complete = false;
};
LaneAuthorityCheck resolve_lane_authority(const Json& client_context);
inline bool has_lane_authority(const Json& client_context) { return !resolve_lane_authority(client_context).reason; }

// A lane map goes from role to champion: a key, an id or a record that names it.
bool champion_value_usable(const Json& champion);
inline bool role_missing_in_assignments(const Json& lanes, std::string_view role) {
    return !champion_value_usable(lanes[role]);
}
bool lane_assignments_complete(const Json& lanes);
std::string missing_lane_roles(const Json& lanes);

}
