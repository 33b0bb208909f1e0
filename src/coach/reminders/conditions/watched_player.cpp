/*
 * Gathers the player's facts for a pass; the match must hold him, and an unknown game time becomes
 * 0.
 */
#include "coach/reminders/conditions/watched_player.hpp"
#include "coach/reminders/conditions/alive.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"

namespace tarnivel::coach {

PassPlayer watch_player(const LiveMatch& match) {
    return {*match.me(), team_label(match.own_team), match.game_time.value_or(0), latest_event_id(match),
            alive_counts(match)};
}

}
