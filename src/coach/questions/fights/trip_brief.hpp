#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include "coach/questions/fights/objective_trip.hpp"

// Whether to leave now for a great monster, and what awaits the player there. Only conclusions that recorded matches
// have shown to be right are drawn: see fight_gates.hpp.
namespace tarnivel::coach {

struct TripBrief {
    std::string voice_line, caption;
    std::string_view call;     // "go", "not_needed", "even", "dont_go" or "too_late"
    std::string_view verdict;  // the same in more detail: "go_now", "push_first", "retreat_fact", …
    int step = 0;              // which rule decided
    std::optional<TripValue> value;
    Json gate;
};
std::optional<TripBrief> trip_brief(const ObjectiveTrip& trip, const TripTables& tables, std::string_view locale);

// The answer to a question; none where nothing may be concluded.
std::optional<Json> answer_objective_trip(const FightQuestion& question, const TripTables& tables,
                                          std::string_view snapshot_id);

// What reminders wait for: {call, objective, group, spawnAt, …}. Null when there is nothing to call; fails when the
// player's own place isn't known.
Result<Json> objective_call(const FightQuestion& question, const TripTables& tables);

// "去大龙 +12": what it is worth, and when the monster appears
std::optional<std::pair<double, std::string>> trip_value_line(const FightQuestion& question, const TripTables& tables);

}
