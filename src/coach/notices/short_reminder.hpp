#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include "coach/context/tick_view.hpp"
#include "coach/facts/monster_kills.hpp"

namespace tarnivel::coach {

// The one small reminder about the player's task
struct ShortReminderState {
    std::string key, plan_id;  // the match and role, and the plan, that it belongs to
    Json decision;             // the one in force; null without one
    Json displayed;            // the one that the overlay shows; null without one
    std::set<std::string, std::less<>> served;
    std::set<std::string, std::less<>> consumed_windows;  // objectives that advice has spoken of
    std::uint64_t supply_episodes = 0;                    // times in which shopping was a good idea
    bool is_supply_time = false;
};
bool short_reminder_still_current(const ShortReminderState& state, const Json& decision, double game_time,
                                  std::uint64_t now_ms);

std::optional<double> observed_game_time_of(const ShortReminderState& state);  // when the one in force was judged
inline bool short_reminder_holds(const ShortReminderState& state, const Json& decision, std::uint64_t now_ms) {
    const auto game_time = observed_game_time_of(state);
    return game_time && short_reminder_still_current(state, decision, *game_time, now_ms);
}

// A line of advice that is shown tells the same: the id of the reminder that has nothing more to say, if there is one.
std::optional<std::string> withdraw_short_reminder_for_advice(ShortReminderState& state,
                                                              std::string_view voice_opportunity_key);

// The objective that appears within 45 seconds, as "dragon:300"
std::optional<std::string> next_objective_window(double game_time, const MonsterKills& kills);

// True when it has withdrawn the reminder that was on display. The task is the one of the player's plan that is about
// great monsters, "quest_bound_task_context_v1", or null.
bool run_short_reminders(ShortReminderState& state, const TickView& tick, std::string_view plan_id,
                         const Json& objective_task);

// The decision, while it is new and holds long enough for an answer; else null.
const Json& pending_reminder_decision(const ShortReminderState& state);

// What the decision in force is about, so that a change of it shows; null without one.
Json short_reminder_task_facts(const ShortReminderState& state);
std::string short_reminder_id(const ShortReminderState& state);
// The reminder that the overlay shows: its id and when it was observed
std::optional<std::pair<std::string, std::uint64_t>> short_reminder_receipt(const ShortReminderState& state);

}
