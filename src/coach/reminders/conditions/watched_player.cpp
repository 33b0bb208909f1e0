#include "coach/reminders/conditions/watched_player.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/reminders/conditions/alive.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"

namespace tarnivel::coach {

PassPlayer watch_player(const Json& snapshot, const Json& entry) {
    const std::string_view team = text_of(entry["team"]);
    return {entry, team, snapshot_game_time(snapshot).value_or(0), latest_event_id(snapshot_events(snapshot)),
            alive_counts(snapshot, team)};
}

}
