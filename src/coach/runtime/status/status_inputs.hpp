#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/facts/monster_kills.hpp"
#include "coach/runtime/live_state.hpp"

namespace tarnivel::coach {

// What one tick knows for judging the player's situation.
struct StatusInputs {
    Json lane_assignments;  // both teams' lanes
    Json visual_evidence;   // what the sidecar saw, its map positions bound to those lanes
};

// None in smooth mode.
std::optional<StatusInputs> build_status_inputs(const CoachServices& services, const TickView& tick);
// The same, and the coach remembers who was seen.
std::optional<StatusInputs> prepare_status_inputs(const CoachServices& services, GuardedLiveState& live,
                                                  const TickView& tick);

// The band of ranks that the player is compared with
inline constexpr std::string_view usual_rank_band = "platinum_emerald";
std::string_view bridge_rank_band(const bridge::BridgeState& bridge);

// Fills the allies' states up with what their portraits on the screen show.
void build_visual_map_state(Json& lane_assignments, const Json& visual_evidence);

// A great monster that appears soon or has just appeared
struct ObjectiveNotice {
    std::string key;    // "dragon:300"
    std::string label;  // for the player
    double spawns_at = 0;
    double distance = 0;  // seconds from now, before or after
};
std::optional<ObjectiveNotice> upcoming_objective_notice(double game_time, const MonsterKills& kills);

}
