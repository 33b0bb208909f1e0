/*
 * Settles the effects that depend on what a combo has already done: Liandry's burn, Heartsteel,
 * Stormsurge and the return of Yone's spirit. They read the combat's recorded actions and append
 * their own, so the order of calls changes what Stormsurge and the spirit add up. Tracked combats
 * use the damage really dealt; untracked ones sum upper bounds through reckoned_damage and pass
 * some late hits to Zed's mark through add_to_death_mark. A false result means that a deciding
 * value was missing, while an effect that simply doesn't apply returns true.
 */
#include "coach/combo/late_effects.hpp"
#include <algorithm>
#include <ranges>

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t heartsteel = 3084, stormsurge = 4646, liandrys = 6653, shadowflame = 4645;
constexpr double shadowflame_factor = 1.2;

// Where nobody follows the target's health, Zed's mark has already burst, and takes its part of what comes after.
bool add_to_death_mark(ComboRun& run, const DamageParts& damage) {
    ComboCombat& combat = run.combat;
    const auto mark = std::ranges::find(combat.actions, "R印记", &CombatAction::label);
    // No mark among the actions means nothing to add, which counts as success.
    if (run.fight.champion != "zed" || mark == combat.actions.end()) return true;
    const auto rank = run.rank("R");
    // An unknown rank leaves the ratio empty, and the function then fails instead of leaving out
    // the mark's part.
    const auto ratio = rank ? rank_value(run.fight.profile["R"], "damageAmplification", *rank) : std::nullopt;
    const auto dealt = combat.mitigated(damage * combat.upper_amplifier, combat.weakening.armor,
                                        combat.weakening.upper_magic_resist, combat.weakening.upper_penetration);
    if (!ratio || !dealt) return false;
    const DamageParts more = physical_damage(*ratio * dealt->total() * combat.upper_amplifier);
    // The mark's action and the running total must grow together, or the listed actions would no
    // longer add up to the total.
    mark->upper += more;
    combat.upper_total += more;
    return true;
}

// Of everything since an action
std::optional<double> reckoned_damage(const ComboCombat& combat, std::size_t first, bool has_heartsteel) {
    double sum = 0;
    for (const CombatAction& action : combat.actions | std::views::drop(first)) {
        if (has_heartsteel && action.label == "心之钢") continue;
        // Uses the weakening stored with the action, not the combat's present one, since
        // penetration and resistances may have changed since. One action that can't be reckoned
        // voids the whole sum.
        const Weakening& then = action.weakening;
        const auto dealt = combat.mitigated(action.upper, then.armor, then.upper_magic_resist, then.upper_penetration);
        if (!dealt) return {};
        sum += dealt->total();
    }
    return sum;
}

}

bool burn_with_liandrys(ComboRun& run) {
    ComboCombat& combat = run.combat;
    if (!run.carried.has(liandrys)) return true;
    combat.leave_out("兰德里后续灼烧及增伤精确时序");
    if (combat.damaging_abilities == 0) return true;
    const double health = combat.profile.target.health;
    if (!std::isfinite(health) || health <= 0) return false;
    if (combat.is_tracked()) {
        constexpr int ticks = 6;
        // Six separate records of 1% let each tick meet the target as the previous one left it. At
        // 2000 health they are 20 each, 120 in all before resistances, the same as the single
        // untracked burn.
        for (int i = 0; i < ticks; ++i) combat.record("兰德里灼烧", magic_damage(0.01 * health));
        combat.assume("兰德里按首轮三秒灼烧估算");
        return true;
    }
    const DamageParts burning = magic_damage(0.06 * health);
    const Weakening now = combat.weakening;
    // add_to_death_mark reads the combat's weakening, so the magic resist values are set to 1 for
    // the burn alone. They are put back below even when the mark can't be reckoned, so no later
    // effect sees them.
    combat.weakening.magic_resist = combat.weakening.upper_magic_resist = 1;
    const bool is_known = add_to_death_mark(run, burning);
    // Expected damage counts the burn only if it is certain; otherwise it raises the upper bound.
    if (is_known) combat.record("兰德里灼烧", combat.surely_burns ? burning : DamageParts(), burning);
    combat.weakening = now;
    combat.assume("兰德里只计技能可能触发后的首轮3秒灼烧");
    combat.require("技能触发灼烧时");
    return is_known;
}

bool strike_with_heartsteel(ComboRun& run) {
    ComboCombat& combat = run.combat;
    if (!run.carried.has(heartsteel) || !combat.last_attack) return true;
    // It takes seconds beside the target, which only the one who asks can know of.
    if (combat.is_tracked() && !combat.is(Condition::charged)) return true;
    const auto health = run.own().max_health;
    if (!health || *health <= 0) {
        // A missing maximum health is noted and the combo goes on, since the effect is left out as
        // a whole.
        combat.leave_out("心之钢所需自身最大生命");
        return true;
    }
    // With 3000 maximum health this is 70 + 180 = 250.
    const DamageParts damage = physical_damage(70 + 0.06 * *health);
    if (!combat.is_tracked() && !add_to_death_mark(run, damage)) return false;
    combat.record("心之钢", combat.is_tracked() ? damage : DamageParts(), damage);
    combat.assume("心之钢需接近目标蓄力完成且对其冷却就绪，触发只计上限");
    combat.require("心之钢蓄力触发时");
    combat.leave_out("心之钢本次增加的生命和后续加成");
    return true;
}

bool strike_with_stormsurge(ComboRun& run) {
    constexpr double share_that_sets_it_off = 0.25;
    ComboCombat& combat = run.combat;
    if (!run.carried.has(stormsurge)) return true;
    // A target with 2000 health must have taken 500 for the effect to go off.
    const double power = run.fight.stats.ability_power, enough = share_that_sets_it_off * combat.profile.target.health;
    if (!std::isfinite(enough) || enough <= 0 || !std::isfinite(power) || power < 0) return false;
    const DamageParts damage = magic_damage(125 + 0.1 * power);
    if (combat.is_tracked()) {
        if (combat.target->dealt.total() >= enough) combat.record("风暴狂涌", damage);
        return true;
    }
    // Sums upper bounds, so reaching the threshold shows only that the effect is possible. That is
    // why the strike is recorded below with no expected damage.
    const auto sum = reckoned_damage(combat, 0, false);
    if (!sum) return false;
    combat.leave_out("风暴狂涌未建模伤害的触发及实际命中时序");
    if (*sum < enough) return true;
    const bool burns_brighter = run.carried.has(shadowflame);
    if (burns_brighter) combat.assume("风暴狂涌的影焰增伤仅计入上限");
    // With 500 ability power the base of 175 becomes 210 when Shadowflame is carried.
    const DamageParts most = damage * (burns_brighter ? shadowflame_factor : 1);
    if (!add_to_death_mark(run, most)) return false;
    combat.record("风暴狂涌", {}, most);
    combat.assume("风暴狂涌需就绪且2.5秒内已算伤害达目标最大生命25%，延迟命中只计上限");
    combat.require("风暴狂涌触发时");
    return true;
}

bool return_spirit(ComboRun& run) {
    ComboCombat& combat = run.combat;
    // Taking the spirit out of the combat ensures that it returns once: after return_early has
    // run, this finds nothing to do.
    const auto spirit = std::exchange(combat.spirit_return, {});
    if (!spirit || combat.actions.size() <= spirit->first) return true;
    if (combat.is_tracked()) {
        double dealt = 0;
        for (const CombatAction& action : combat.actions | std::views::drop(spirit->first)) {
            // An action without a settled amount would make the spirit's share too small, so the
            // whole return fails.
            if (!action.dealt) return false;
            dealt += action.dealt->total();
        }
        if (dealt > 0) combat.record("E回身", true_damage(spirit->ratio * dealt));
        return combat.apply_deferred();
    }
    const bool has_heartsteel = combat.last_attack && *combat.last_attack >= spirit->first;
    const auto sum = reckoned_damage(combat, spirit->first, has_heartsteel);
    if (!sum) return false;
    if (*sum > 0) {
        const bool burns_brighter = run.carried.has(shadowflame);
        if (burns_brighter) combat.assume("E回身的影焰增伤仅计入上限");
        combat.record("E回身", {}, true_damage(spirit->ratio * *sum * (burns_brighter ? shadowflame_factor : 1)));
    }
    combat.assume("E回身仅把E之后已算伤害计入上限，需在回身前命中");
    combat.require("E回身按可能上限");
    combat.leave_out("永恩E计入的其他伤害及实际命中时序");
    return true;
}

void return_early(ComboCombat& combat) {
    const auto spirit = std::exchange(combat.spirit_return, {});
    if (!spirit) return;
    double dealt = 0;
    bool has_all = true;
    for (const CombatAction& action : combat.actions | std::views::drop(spirit->first)) {
        // Unlike return_spirit, this goes on when an amount isn't settled yet: it counts as zero
        // and a note says so.
        has_all &= action.dealt.has_value();
        dealt += action.dealt.value_or(DamageParts()).total();
    }
    if (!has_all) combat.leave_out("永恩提前回身时未确认的延迟伤害未计");
    if (dealt > 0) combat.record("永恩E主动回身", true_damage(spirit->ratio * dealt));
    combat.assume("第二次E按提前回身，仅计此前已结算伤害");
}

}
