#pragma once
#include <cstdint>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/game/game_phase.hpp"

// Some reminders belong to a phase of the League client, such as the end of a match. They fire when it begins.
namespace tarnivel::coach {

struct ReminderEngineState;

// Follows the client, in every tick. True while reminders of this phase can fire: not before a match has been seen, and
// not in its course, where the pass over all rules looks after them.
bool enter_reminder_phase(ReminderEngineState& state, GamePhase phase, std::string_view scope_key);

// Their notices have the schema "coach_phase_notice_v1".
bool is_phase_notice(const Json& notice);

// The notices that are due, with those that were delayed until now
std::vector<Json> evaluate_phase_rules(ReminderEngineState& state, const Json& rules, std::uint64_t now_ms,
                                       bool is_english);

// What is still known of them, for the voice
Json phase_notices_json(const ReminderEngineState& state);
bool accept_phase_notice(const ReminderEngineState& state, const Json& notice, GamePhase phase,
                         std::string_view scope_key, std::uint64_t now_ms);
bool phase_notice_unspoken(const ReminderEngineState& state, const Json& notice);
void mark_notice_spoken(ReminderEngineState& state, const Json& notice);

void prune_to_phase_notices(ReminderEngineState& state);  // the match is over, and only they may still be heard

}
