#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include "base/game/live_match.hpp"
#include "coach/facts/inventory_changes.hpp"
#include "coach/facts/starter_reference.hpp"

// What is remembered of a match from one answer of the game to the next. It tells who killed a baron or an elder
// dragon, but neither who was alive to get the buff nor who lost it: that follows from two answers close to each other,
// and is "unknown" where they aren't.
namespace tarnivel::coach {

struct ObjectiveBuffEntry {
    double event_time = 0, expires_at = 0;  // in game seconds
    // By the players' places: "held", "lost_on_death", "not_granted" or "unknown"
    std::map<std::size_t, std::string_view> holders;
};

struct TeamfightFactsState {
    std::string game_id;
    std::optional<double> last_game_time;  // none until a match was taken in
    std::uint64_t updated_at_ms = 0;
    std::uint64_t reference_built_at_ms = 0;

    LiveMatch match;  // as the game told it last

    // By objective, "baron" or "elder", and the team that took it: the last time counts.
    std::map<std::pair<std::string_view, Team>, ObjectiveBuffEntry> objective_buffs;
    InventoryChangeTracker inventory_changes;
    StarterReferenceState starter;
};

// Takes in the next answer, with everybody's lane. A new match, and one that can't be used, begin anew.
void update_teamfight_state(TeamfightFactsState& state, std::string_view game_id, const LiveMatch& match,
                            std::uint64_t now_ms);

// Ten players who can be told apart, five on each side
bool has_complete_roster(const LiveMatch& match);

}
