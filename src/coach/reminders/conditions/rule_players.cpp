#include "coach/reminders/conditions/rule_players.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/context/lane_assignment.hpp"

namespace tarnivel::coach {
namespace {

std::optional<double> travel_seconds(std::string_view lane) {
    if (lane == "TOP" || lane == "ADC" || lane == "SUPPORT") return 22;
    if (lane == "MID") return 17;
    if (lane == "JUNGLE") return 19;
    return {};
}

}

std::optional<std::string_view> resolve_player_lane(const Json& player, const Json& lane_context,
                                                    std::string_view own_team) {
    const std::string_view team = player["team"].as_text().value_or("");
    if (!is_side(team) || !is_side(own_team)) return resolve_lane_assignment(player, {}, {}).lane;
    return assigned_lane_label(player, team == own_team, lane_context);
}

std::optional<double> lane_return_seconds(const Json& player, const Json& lane_context, std::string_view own_team) {
    if (player["isDead"].as_bool() != true || player["observed"]["isDead"].as_bool() == false) return {};
    const auto lane = resolve_player_lane(player, lane_context, own_team);
    const bool unplaced = !lane && player["position"].as_text() == "";
    const auto travel = lane ? travel_seconds(*lane) : unplaced ? std::optional(22.0) : std::nullopt;
    const auto respawn = player["respawnTimer"].as_f64();
    if (!travel || !respawn) return {};
    return std::max(*respawn, 0.0) + *travel;
}

}
