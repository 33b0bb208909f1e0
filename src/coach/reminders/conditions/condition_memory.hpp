#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include "base/core/json.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/lane_crossings.hpp"
#include "coach/reminders/conditions/lane_wave_holds.hpp"
#include "coach/reminders/conditions/life_history.hpp"
#include "coach/reminders/conditions/roam_tracker.hpp"
#include "coach/reminders/conditions/teaching_memory.hpp"
#include "coach/reminders/rules/condition_logic.hpp"

namespace tarnivel::coach {

// Since when a situation lasts, and when it was last seen to
struct SituationHold {
    std::int64_t since_ms = 0, last_ms = 0;
};

// Low health or mana, until it is clearly better for a while
struct VitalsLatch {
    std::optional<SituationHold> recovery;
};

// What the conditions of rules remember of one match, and what they must know of their rules
struct ConditionMemory {
    template <class T>
    using Map = std::map<std::string, T, std::less<>>;

    Map<Json> value_memory;              // what conditions were, by rule and condition
    Map<SituationHold> situation_holds;  // by rule and condition
    Map<VitalsLatch> vitals_latches;     // by rule and condition
    LifeHistory life_history;
    LaneWaveHolds lane_wave_holds;
    LaneCrossings lane_crossings;
    Map<RoamTracker> roams;  // by the enemy's position
    TeachingMemory teaching;

    Map<std::uint64_t> fire_counts;            // by rule
    Map<LogicClauses> compiled_logic;          // by rule
    std::set<ConditionKind> asked_kinds;       // of conditions, in all rules that are switched on
    bool asks_lane_priority = false;           // so does one of them
    double news_since = 0;                     // of the game: what has happened before is no news, as nobody looked
    std::optional<std::string> pending_phase;  // of the League client, just entered
};

// Remembers a value; whether it went from false to true, or grew, since the last time. The first time is never a rise.
bool note_flag_rise(ConditionMemory& memory, const std::string& key, bool value);
bool note_number_rise(ConditionMemory& memory, const std::string& key, double value);

}
