/*
 * Plays a combo for one scenario, settles the effects that come after it and hands over the
 * combat, or nothing as soon as a step fails.
 */
#include "coach/combo/combo_evaluation.hpp"
#include <algorithm>
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/generic_simulation.hpp"
#include "coach/combo/late_effects.hpp"

namespace tarnivel::coach {

std::optional<ComboCombat> evaluate_combo(const ComboFight& fight, const ComboScenario& scenario) {
    if (fight.actions.empty()) return {};
    ComboRun run(fight, &scenario);
    if (run.has_failed() || !play_combo(run)) return {};
    ComboCombat& combat = run.combat;
    // A combo that misses altogether has a result, too.
    if (combat.actions.empty() && std::ranges::find(scenario.missed, true) == scenario.missed.end()) return {};

    // The order matters: item effects come before the waiting damage, that before the mark which
    // counts it, and what the mark held back after the burst.
    const bool is_settled = burn_with_liandrys(run) && strike_with_heartsteel(run) && strike_with_stormsurge(run) &&
                            combat.apply_deferred() && combat.detonate_death_mark() && combat.apply_held_by_mark() &&
                            return_spirit(run);
    if (!is_settled || combat.has_failed) return {};
    return std::move(combat);
}

DamageAtHealth combo_damage(const ComboFight& fight, ComboScenario scenario) {
    // The fight is held by reference and must outlive the returned function. The scenario is its
    // own copy, whose health each call overwrites.
    return [&fight, scenario = std::move(scenario)](double health) mutable -> std::optional<double> {
        scenario.target_health = health;
        const auto combat = evaluate_combo(fight, scenario);
        return combat ? std::optional(combat->target->dealt.total()) : std::nullopt;
    };
}

}
