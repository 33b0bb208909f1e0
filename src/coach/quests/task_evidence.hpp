#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/text.hpp"

// From what evaluators find to the events of a task: each finding is booked under one of the task's completion methods.
namespace tarnivel::coach {

struct EvidenceBooking {
    std::string_view method_id;
    bool takes_own_method = false;  // the evidence may name another
    bool is_counted = true;         // else it is shown, and earns nothing
    bool is_multi_task = false;     // other tasks may count it too
};

inline constexpr EvidenceBooking adc_cs_lead{"adc_cs_lead_minute"}, top_cs_lead{"top_cs_lead_minute"},
    mid_cs_lead{"mid_cs_lead_minute"}, mid_lane_pick{"mid_lane_pick"}, sidewave_pick{"sidewave_pick"},
    sidewave_pressure{"sidewave_pressure_window"}, enemy_jungle_kill{"kill_enemy_jungle"},
    jungle_not_behind{.method_id = "jungle_not_behind_minute", .takes_own_method = true},
    jungle_level_even{.method_id = "jungle_level_even_8", .takes_own_method = true},
    own_method{.method_id = "", .takes_own_method = true},
    spike_play_kill{.method_id = "spike_play_kill", .is_multi_task = true},
    bad_death{.method_id = "bad_death", .is_counted = false},
    sidewave_uncovered{.method_id = "sidewave_pressure_uncovered", .is_counted = false},
    tower_record{.method_id = "tower_record", .is_counted = false},
    soft_window{.method_id = "soft_window", .is_counted = false};

std::vector<Json> book_evidence(std::string_view task_id, const EvidenceBooking& booking,
                                std::span<const Json> evidence);

// Towers under "tower_record", everything else under "soft_window"
std::vector<Json> book_tower_or_soft_window(std::string_view task_id, std::span<const Json> evidence);

// Times without a death, under the event type that the task's method names
std::vector<Json> book_death_windows(std::string_view task_id, const Json& task, std::string_view method_id,
                                     std::span<const Json> evidence);

struct MethodEvidence {
    std::string method_id;  // of the task's completion methods
    Json evidence;
};
std::vector<Json> book_evidence(std::string_view task_id, std::span<const MethodEvidence> evidence);

// What the task has earned by these methods on earlier ticks: it stays, though the reason for it may be gone.
std::vector<Json> task_progress_events_for_methods(const Json& quest_state, std::string_view task_id, Words method_ids);

// Which findings an evaluator takes
bool is_by_method(const Json& event, Words method_ids);
bool is_player_death(const Json& event);
bool is_low_value_death(const Json& event);  // a death that brought the team nothing, for sure

}
