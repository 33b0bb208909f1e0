#pragma once
#include <string_view>
#include "base/core/json.hpp"

// A rule pays for a notice when it fires. Whether the player really heard it is known later: what he didn't hear costs
// nothing.
namespace tarnivel::coach {

struct PendingFire;
struct ReminderEngineState;

inline constexpr std::uint64_t receipts_take_ms = 3000;  // after a line's end
bool rule_takes_receipts(const Json& rule);              // only what is spoken and nothing else

// The event key is the notice's; a rule whose notice is delayed has none yet.
void register_pending_fire(ReminderEngineState& state, std::string fire_id, PendingFire fire);
void release_expired_pending_fires(ReminderEngineState& state, std::uint64_t now_ms);

void release_notice_fire(ReminderEngineState& state, const Json& notice);  // it isn't delivered
void settle_notice_fire(ReminderEngineState& state, const Json& notice);   // it is read, whether heard or not
void release_and_forget_fire(ReminderEngineState& state, std::string_view fire_id);

// What the page reports of a line: that it began, or that it wasn't heard.
void record_delivery_receipt(ReminderEngineState& state, const Json& notice, std::uint64_t now_ms);
void record_delivery_skip(ReminderEngineState& state, const Json& receipt);
void suppress_evidence_fire(ReminderEngineState& state, std::string_view game_id, std::string_view event_key);

// Whether the rule's last line was long enough ago.
bool speech_gap_allows(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms);

// Forgets what belongs to rules that are gone or have changed.
void reconcile_rule_state(ReminderEngineState& state, const Json& rules);
void forget_conditions(ReminderEngineState& state, const std::string& rule_id);  // the rule begins anew

}
