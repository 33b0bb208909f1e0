#pragma once
#include "coach/reminders/authoring/authoring_state.hpp"

// Reminders that are said during a match: they hold at once, and a word takes them back.
namespace tarnivel::coach {

bool is_last_reminder_cancelled_by(std::string_view sentence);
TurnResult delete_last_reminder(AuthoringState& state, const AuthoringTurn& turn);

// Why nothing came of a sentence. What is known of it goes along, so that it can be finished after the match.
Json direct_edit_fallback(std::string_view sentence, const LocalReminderRequest* draft);

// The dialogue's preview, confirmed
TurnResult apply_in_match(AuthoringState& state, const AuthoringTurn& turn, PendingDialogue dialogue);

// "（冷却45秒，延迟5秒）", as far as it is worth telling
std::string timing_suffix(const Json& rule, const Json* previous);

}
