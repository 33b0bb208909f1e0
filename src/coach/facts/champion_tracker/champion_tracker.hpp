#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>
#include "coach/facts/champion_tracker/calibration.hpp"
#include "coach/facts/champion_tracker/fusion.hpp"

// Where every champion of the match probably is: seen on the minimap or on the screen, just revived or shopping, at the
// scene of an event, or not far from where he was a moment ago.
namespace tarnivel::coach {

// What is remembered of one champion
struct ChampionSlot {
    using ItemCounts = std::map<std::uint64_t, std::uint64_t>;

    std::string champion_key, team;
    std::optional<ItemCounts> item_counts;
    ChampionLife life = ChampionLife::unknown;
    std::optional<TrackedChampionEstimate> primary;          // the last that he was seen at, for what is carried on
    std::optional<TrackedChampionEstimate> admitted;         // the last that could be relied on
    std::vector<std::string> primary_peers, admitted_peers;  // who was around him then
};

struct ChampionTrackerState {
    std::string key;  // of the session and the match
    std::optional<double> last_game_time;
    std::optional<std::uint64_t> last_event_id;
    std::vector<ChampionSlot> slots;          // in the order of the players
    std::optional<FusionState> fusion_state;  // only while that is switched on
};

// By team and champion
struct TrackerResult {
    std::vector<TrackedChampionEstimate> candidates;
    std::vector<TrackedChampionEstimate> admitted;  // those that may be relied on
};
TrackerResult track_champions(ChampionTrackerState& state, const TrackerMoment& moment,
                              const Json& calibration = tracker_calibration());

}
