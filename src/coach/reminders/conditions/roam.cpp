/*
 * Answers a roam condition from the `roamWindows` reading and, when the window is open, adds
 * details about the enemy for the text.
 */
#include "coach/reminders/conditions/roam.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/conditions/battlefield_conditions.hpp"
#include "coach/reminders/conditions/positions.hpp"

namespace tarnivel::coach {

ConditionAnswer evaluate_roam_condition(const Json& condition, const ConditionContext& context) {
    const std::string_view position = text_of(condition["position"]);
    const Json& windows = context.reading("roamWindows");
    const auto is_open = windows[position].as_bool();
    if (is_open != true) return {truth_of(is_open)};
    const LivePlayer* player = find_enemy_at(position, context);
    const Json& enemy = enemy_on_battlefield(battlefield_for_conditions(context), player);
    // An open window isn't enough for a yes: without a battlefield entry for this enemy there is
    // nothing to compute the unseen time from.
    if (enemy.is_null()) return {};
    // A missing cue becomes "missing", which also makes `roam_visible` false.
    const std::string_view cue = windows["cues"][position].as_text().value_or("missing");
    return {Truth::yes,
            Json::object({{"position", position},
                          {"unseen_sec", unseen_seconds(enemy, context.player.game_time)},
                          {"roam_cue", cue},
                          {"roam_visible", cue != "missing"}}),
            player};
}

}
