/*
 * Looks through the reported Flash timers for one that is still running and fits the condition's
 * position. The first fit in the list's order wins, even if another ends sooner; its time left,
 * role and champion become the facts.
 */
#include "coach/reminders/conditions/flash_down.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/conditions/positions.hpp"

namespace tarnivel::coach {

namespace {

// The game's own time where it is known: it stands still in a pause.
std::optional<double> remaining_seconds(const Json& timer, const ConditionContext& context) {
    if (const auto expires = timer["expiresAtGameTime"].as_f64()) return *expires - context.player.game_time;
    const auto expires_ms = timer["expiresAtMs"].as_u64();
    if (!expires_ms) return {};
    // Cast before subtracting, so that a timer already over gives negative seconds and not a
    // wrapped unsigned number. Expiry at 65000 with now at 60000 leaves 5.
    return (static_cast<double>(*expires_ms) - static_cast<double>(context.pass.now_ms)) / 1000;
}

}

ConditionAnswer evaluate_flash_down(const Json& condition, const ConditionContext& context) {
    const std::string_view position = text_of(condition["position"]);
    const std::string_view role = position == "self" ? match_role_label(context.pass.role) : position;
    for (const Json& timer : context.reading("reportedFlash")["timers"].items()) {
        if (role != "any" && text_of(timer["role"]) != role) continue;
        const auto remaining = remaining_seconds(timer, context);
        // A timer whose end isn't known is passed over, like one that has run out.
        if (!remaining || !(*remaining > 0)) continue;
        return {Truth::yes,
                Json::object(
                    {{"flash_in", *remaining}, {"position", timer["role"]}, {"flash_champion", timer["champion"]}}),
                find_enemy_at(text_of(timer["role"]), context)};
    }
    return {Truth::no};
}

}
