#include "coach/reminders/engine/roam_windows.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"
#include "coach/reminders/conditions/alive.hpp"
#include "coach/reminders/conditions/positions.hpp"

namespace tarnivel::coach {

namespace {

bool is_watched(std::string_view position, const Json& rules) {
    const auto asks = [&](const Json& condition) {
        return text_of(condition["kind"]) == "enemy_role_unseen" && text_of(condition["mode"]) == "roam" &&
               text_of(condition["position"]) == position;
    };
    return std::ranges::any_of(rules.items(), [&](const Json& rule) {
        return rule["enabled"].as_bool() == true && std::ranges::any_of(rule["conditions"].items(), asks);
    });
}

Json roam_window(std::string_view position, const ConditionContext& context) {
    constexpr double lanes_begin = 90;
    const Json* enemy = find_enemy_at(position, context);
    if (!enemy) return false;
    if (is_dead(context.player.entry) != false) return {};
    if (is_dead(*enemy) != false || context.player.game_time < lanes_begin) return false;
    return missing<"reminders: following enemies on the minimap", Json>();
}

}

Json roam_windows(const ConditionContext& context) {
    Json windows;
    for (const std::string_view position : {"MID", "TOP", "SUPPORT"})
        if (is_watched(position, context.pass.rules)) windows.set(position, roam_window(position, context));
    return windows;
}

}
