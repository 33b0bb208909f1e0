/*
 * Boils the conditions of a rule down to the one lane or roaming position that they warn of. Each
 * condition is judged by itself, except that an unseen enemy jungler anywhere in the rule gives a
 * meaning to lanes over the river.
 */
#include "services/recording/moments/highlight_kind.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"

namespace tarnivel::recording {

namespace {

std::string_view kind_of_condition(const Json& condition, bool jungler_is_unseen) {
    const ConditionKind kind = condition_kind(condition);
    const std::string_view lane = text_of(condition["lane"]), position = text_of(condition["position"]);
    // A lane over the river on side "my" warns of the jungler only if another condition says that
    // he is unseen. A countergank call needs no such help.
    const bool warns_of_jungler =
        (kind == ConditionKind::jungle_call && condition["call"].as_text() == "countergank") ||
        (kind == ConditionKind::lane_over_river && jungler_is_unseen && condition["side"].as_text() == "my");
    if (warns_of_jungler && is_lane_highlight(lane)) return lane;
    const bool warns_of_roaming = kind == ConditionKind::enemy_role_unseen && condition["team"].as_text() == "enemy" &&
                                  condition["mode"].as_text() == "roam";
    return warns_of_roaming && is_roam_highlight(position) ? position : "";
}

}

std::optional<std::string> highlight_kind_for_conditions(const Json& rule) {
    const auto conditions = rule["conditions"].items();
    const bool jungler_is_unseen = std::ranges::any_of(conditions, [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::enemy_jungler_unseen;
    });
    std::optional<std::string> found;
    for (const Json& condition : conditions) {
        const std::string_view kind = kind_of_condition(condition, jungler_is_unseen);
        if (kind.empty()) continue;
        // Conditions that warn of nothing don't matter, and the same kind twice is still one.
        // "top" beside "MID" gives none.
        if (found && *found != kind) return {};
        found = kind;
    }
    return found;
}

}
