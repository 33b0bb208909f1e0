#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/json.hpp"
#include "coach/facts/inventory_changes.hpp"
#include "coach/facts/starter_reference.hpp"

// What is remembered of a match from one snapshot to the next. The game tells who killed a baron or an elder dragon,
// but neither who was alive to get the buff nor who lost it: that follows from two snapshots close to each other, and
// is "unknown" where they aren't.
namespace tarnivel::coach {

struct ObjectiveBuffEntry {
    double event_time = 0, expires_at = 0;  // in game seconds
    // By the players' keys: "held", "lost_on_death", "not_granted" or "unknown"
    std::map<std::string, std::string_view, std::less<>> holders;
};

struct TeamfightFactsState {
    std::string game_id;
    std::optional<double> last_game_time;  // none until a snapshot was taken in
    std::uint64_t updated_at_ms = 0;
    std::uint64_t reference_built_at_ms = 0;

    std::vector<Json> roster;  // all players, as the game told them last
    Json active_player, game_data;
    std::optional<std::string> player_key;  // the focus player's
    std::string focus_team;                 // "ORDER", "CHAOS" or empty
    Json lanes;                             // {myLaneAssignments, enemyLaneAssignments, laneCorrections}
    Json game_version;
    std::optional<std::string> game_patch;
    bool events_seen = false;

    // By objective, "baron" or "elder", and the team that took it: the last time counts.
    std::map<std::pair<std::string_view, std::string_view>, ObjectiveBuffEntry> objective_buffs;
    InventoryChangeTracker inventory_changes;
    StarterReferenceState starter;
};

// Takes in the next snapshot. A new match, and a snapshot that can't be used, begin anew.
void build_teamfight_roster(TeamfightFactsState& state, std::string_view game_id, const Json& snapshot,
                            const Json& client_context, const Json& game_version, std::uint64_t now_ms);

}
