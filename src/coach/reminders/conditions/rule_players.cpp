/*
 * Answers small questions about a player's lane, where an unknown role has neither a label nor an
 * opponent.
 */
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

std::optional<std::string_view> lane_label_of(const LivePlayer& player) {
    return player.role == MatchRole::unknown ? std::nullopt : std::optional(match_role_label(player.role));
}

bool is_opponent_of(const LivePlayer& enemy, MatchRole own_role) {
    return own_role != MatchRole::unknown && enemy.role == own_role;
}

std::optional<double> lane_return_seconds(const LivePlayer& player) {
    constexpr double to_mid = 17, to_jungle = 19, to_sides = 22;
    if (player.dead != true || !player.respawns_in) return {};
    // With 10 seconds to respawn, mid is back at 27 and the jungler at 29; other roles, the
    // unknown one included, take 32.
    return *player.respawns_in + (player.role == MatchRole::mid      ? to_mid
                                  : player.role == MatchRole::jungle ? to_jungle
                                                                     : to_sides);
}

}
