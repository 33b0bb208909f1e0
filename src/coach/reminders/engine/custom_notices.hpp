#pragma once
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// From a rule that fires to its notice, at once or after the rule's delay.
namespace tarnivel::coach {

struct ReminderEngineState;

struct Firing {
    std::uint64_t now_ms = 0;
    double game_time = 0;
    bool is_phase = false;  // fired by a phase of the League client, not by the match
};

// Appends the notice, unless it is delayed.
void fire_custom_rule(ReminderEngineState& state, const Json& rule, const Json& delivery, std::string_view text,
                      const Firing& firing, std::vector<Json>& notices);
// The same with what the rule itself says of voice, light, capsule and sound
void rule_delivery_fields(ReminderEngineState& state, const Json& rule, std::string_view text, const Firing& firing,
                          std::vector<Json>& notices);

// What a firing hands on to its notice
struct FiredNotice {
    std::string_view rule_id, fire_id, text;
    std::uint64_t triggered_at_ms = 0, scheduled_for_ms = 0;
    const Json& delivery;
};
Json custom_phase_notice(ReminderEngineState& state, const FiredNotice& fired, const Firing& firing);

// Delivers what is due. A line that another reminder has just said is only shown.
void flush_pending_custom_notices(ReminderEngineState& state, const Json& rules, const Firing& firing,
                                  std::vector<Json>& notices);

}
