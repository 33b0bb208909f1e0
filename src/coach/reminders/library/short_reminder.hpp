#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// The one small reminder about the player's task that is on display or waits for it
struct ShortReminderState {
    std::optional<double> observed_game_time;  // when it was last judged
    Json active;                               // its record; null without one
    Json decision;                             // for which the backend may be asked for a line; null without one
    std::set<std::string, std::less<>> served;
};
bool short_reminder_still_current(const ShortReminderState& state, const Json& decision, double game_time,
                                  std::uint64_t now_ms);

// True when it has withdrawn the reminder that was on display.
bool run_short_reminders(ShortReminderState& state, const TickView& tick, const Json& quest_state);

// The decision, while it is new and holds long enough for an answer; else null.
const Json& pending_reminder_decision(const ShortReminderState& state);

// What the active reminder is about, so that a change of it shows; null without one.
Json short_reminder_task_facts(const ShortReminderState& state);
std::string short_reminder_id(const ShortReminderState& state);
// The active reminder as the overlay knows it: its id and when it was observed
std::optional<std::pair<std::string, std::uint64_t>> short_reminder_receipt(const ShortReminderState& state);

}
