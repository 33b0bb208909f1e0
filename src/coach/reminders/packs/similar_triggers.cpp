/*
 * Judges from their conditions whether two rules can fire at the same moment. The constructor of
 * RuleTriggers sorts the conditions by kind into times, levels, objectives, events, items and
 * roster wishes, and triggers_compatible then looks for a pair of lists that excludes a common
 * moment. Conditions that fit none of these kinds are passed over, so they can't make two rules
 * incompatible.
 */
#include "coach/reminders/packs/similar_triggers.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"

namespace tarnivel::coach {

namespace {

constexpr double opening_ends_at = 95, nearby_times = 45, nearby_levels = 1;  // seconds, seconds, levels

std::string joined(const Json& condition, Keys fields) {
    std::vector<std::string> texts;
    for (const std::string_view field : fields) texts.emplace_back(text_of(condition[field]));
    return join(texts, ":");
}

template <class T, class Near>
bool any_near(const std::vector<T>& a, const std::vector<T>& b, Near near) {
    return std::ranges::any_of(
        a, [&](const T& one) { return std::ranges::any_of(b, [&](const T& other) { return near(one, other); }); });
}

bool lie_within(double distance, const std::vector<double>& a, const std::vector<double>& b) {
    return any_near(a, b, [&](double one, double other) { return std::abs(one - other) <= distance; });
}

// A rule without such conditions leaves the matter open, and one common entry is enough to agree.
bool both_differ(const std::vector<std::string>& a, const std::vector<std::string>& b) {
    return !a.empty() && !b.empty() && !any_near(a, b, std::equal_to());
}

bool in_opening(const std::vector<double>& times) {
    return std::ranges::any_of(times, [](double time) { return time <= opening_ends_at; });
}

// One wants a champion in a team, the other wants it not to be there.
bool rosters_contradict(const Json& a, const Json& b) {
    // Only a `present` that reads as false asks for absence; without the field the champion is
    // wanted.
    return a["team"] == b["team"] && a["championKey"].is_text() && a["championKey"] == b["championKey"] &&
           (a["present"].as_bool() == false) != (b["present"].as_bool() == false);
}

}

RuleTriggers::RuleTriggers(const Json& rule) {
    // Where one condition of several suffices, a roster condition need not hold, so it can't rule
    // anything out and is not collected.
    const bool all_hold = !rule.contains("conditionLogic") && text_of(rule["op"]) != "or";
    for (const Json& condition : rule["conditions"].items()) {
        const ConditionKind kind = condition_kind(condition);
        const auto value = condition["value"].as_f64();
        if (kind == ConditionKind::opening_once) {
            opens = true;
        } else if (kind == ConditionKind::at_time && value) {
            times.push_back(*value);
        } else if (kind == ConditionKind::stat && value && text_of(condition["metric"]) == "level") {
            levels.push_back(*value);
        } else if (kind == ConditionKind::objective_spawn && !text_of(condition["objective"]).empty()) {
            objectives.emplace_back(text_of(condition["objective"]));
        } else if (kind == ConditionKind::event && !text_of(condition["event"]).empty()) {
            // The whole string is compared later, so the same event for another team or lane
            // counts as a different one.
            events.push_back(joined(
                condition, {"event", "team", "byTeam", "structureTeam", "structureLane", "turretTier", "dragonType"}));
        } else if (const auto item = condition["itemId"].as_u64(); kind == ConditionKind::item && item) {
            items.push_back(joined(condition, {"team", "position"}) + ":" + std::to_string(*item));
        } else if (kind == ConditionKind::roster && all_hold) {
            roster.push_back(condition);
        }
    }
}

bool triggers_compatible(const RuleTriggers& a, const RuleTriggers& b) {
    if (a.opens && b.opens) return true;
    if (a.opens || b.opens) {
        const RuleTriggers& other = a.opens ? b : a;
        // A time of 80 seconds fits an opening rule, 120 alone does not. Without times, the checks
        // below decide.
        if (!other.times.empty()) return in_opening(other.times);
    }
    const bool both_timed = !a.times.empty() && !b.times.empty(), none_timed = a.times.empty() && b.times.empty();
    // One close pair is enough: 300 and 340 seconds are 40 apart and go together, 300 and 350
    // don't.
    if (both_timed && !lie_within(nearby_times, a.times, b.times)) return false;
    if (both_differ(a.objectives, b.objectives) || both_differ(a.events, b.events) || both_differ(a.items, b.items))
        return false;
    // Levels count only where neither rule has a time; 6 and 7 go together, 6 and 8 don't.
    if (none_timed && !a.levels.empty() && !b.levels.empty() && !lie_within(nearby_levels, a.levels, b.levels))
        return false;
    return !any_near(a.roster, b.roster, rosters_contradict);
}

}
