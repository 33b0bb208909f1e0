/*
 * Links an ally's death to an enemy's roam when the roam window opens at the death or soon after.
 * roam_beside_death picks out the rules of this shape, and death_with_roam then follows the death
 * from pass to pass. A death that comes before the window leaves its approach in value_memory,
 * where later passes must find the same one.
 */
#include "coach/reminders/conditions/roam_deaths.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"

namespace tarnivel::coach {

namespace {

// True when the value differs from the one remembered under the key; the new value is stored
// either way.
bool remember(ConditionMemory& memory, std::string key, Json value) {
    Json& known = memory.value_memory[std::move(key)];
    return std::exchange(known, value) != value;
}

// The approach that is just beginning, when it is likely enough; else null.
Json approach_under_way(const RoamTracker& tracker, std::string_view position) {
    constexpr double begins = 2.5, same_frame = 0.1;
    if (!tracker.last || !tracker.decision.is_threat()) return {};
    // The caller must have checked frame_time. With a frame at 100 and a last sighting at 99.95
    // the enemy counts as seen, so an approach since 98 is still beginning, while one since 97 is
    // too old.
    const bool is_seen = std::abs(tracker.last->at - *tracker.frame_time) <= same_frame;
    const auto since = is_seen ? tracker.approach_since : tracker.missing_since;
    if (!since || *tracker.frame_time < *since || *tracker.frame_time - *since > begins) return {};
    return Json::array({position, tracker.champion, is_seen, *since});
}

}

std::optional<std::string_view> roam_beside_death(const Json& rule, const Json& death) {
    const auto conditions = rule["conditions"].items();
    if (conditions.size() != 2 || text_of(rule["op"]) != "and" || !rule["conditionLogic"].is_null() ||
        text_of(death["team"]) != "my" || text_of(death["position"]) != "any")
        return {};
    const auto roam = std::ranges::find_if(conditions, [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::enemy_role_unseen && text_of(condition["mode"]) == "roam";
    });
    return roam != conditions.end() ? (*roam)["position"].as_text() : std::nullopt;
}

Truth death_with_roam(ConditionMemory& memory, const AllyDeath& death, std::string_view position,
                      const ConditionContext& context) {
    const std::string pending_key = fmt::format("{}:pending-roam", death.key);
    const auto pending = memory.value_memory.find(pending_key);
    const auto is_open = context.reading("roamWindows")[position].as_bool();
    const auto tracker = memory.roams.find(position);
    if (!death.is_dead || !is_open || (!death.died && pending == memory.value_memory.end()) ||
        tracker == memory.roams.end() || !tracker->second.frame_time)
        return Truth::no;

    // Skipped only when the death and the open window fall in the same pass. Otherwise the
    // approach must still be under way, which limits the wait to 2.5 seconds from its start.
    if (!death.died || !*is_open) {
        Json approach = approach_under_way(tracker->second, position);
        if (approach.is_null()) return Truth::no;
        // Only the enemy who was on his way when the ally died belongs to that death.
        if (!death.died && approach != pending->second) return Truth::no;
        if (!*is_open) {
            memory.value_memory.insert_or_assign(pending_key, std::move(approach));
            return Truth::no;
        }
    }
    if (!tracker->second.opened_at) return Truth::no;
    Json window = Json::array({position, tracker->second.champion, *tracker->second.opened_at});
    // The key belongs to the rule, not the death, so two allies dying in one window give a single
    // yes.
    return truth_of(remember(memory, fmt::format("{}:roam-death", death.rule_id), std::move(window)));
}

}
