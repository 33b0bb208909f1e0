/*
 * Takes one spell of a combo from its place in the list to recorded damage. The spell is first
 * admitted by its number, neighbours and rank; its damage is then built up step by step as one
 * SpellCast that the steps change in turn, and finally recorded together with what it sets off.
 * Two figures run side by side: the expected damage, and an upper one that differs where distance,
 * health or crits are open. A step that can't go on notes why and returns false, which ends this
 * spell but not the combo.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/combo/combo_texts.hpp"
#include "coach/combo/generic_simulation.hpp"
#include "coach/combo/spell_casts.hpp"
#include "coach/combo/spell_hits.hpp"

// One spell of a combo: whether it counts, how much it deals, and what it sets off.
namespace tarnivel::coach {

namespace {

// Makes a negative, infinite or NaN amount count as missing, so callers have one case to handle.
std::optional<double> valid(std::optional<double> value) {
    return value && std::isfinite(*value) && *value >= 0 ? value : std::nullopt;
}

}

// Returns false so that a check can note its reason and give up in one statement.
bool GenericSimulation::leave_out(const SpellCast& cast, std::string_view what) {
    combat_.leave_out(fmt::format("{}{}", cast.action, what));
    return false;
}

// Empty after the last action, which therefore never equals "AA".
std::string_view GenericSimulation::next_action() const {
    const auto next = static_cast<std::size_t>(combat_.position) + 1;
    return next < run_.fight.actions.size() ? std::string_view(run_.fight.actions[next]) : std::string_view();
}

void GenericSimulation::cast(std::string_view action) {
    SpellCast cast{.action = action, .slot = mechanics_->slot_of(action)};
    // Counted before this cast is added, so the first is number 1. The count goes by slot, so two
    // actions that share a slot are numbered together, and casts rejected below count too.
    cast.number = 1 + static_cast<std::uint64_t>(std::ranges::count(casts_, cast.slot));
    casts_.push_back(cast.slot);
    cast.spell = &run_.fight.profile[cast.slot];
    if (!is_admitted(cast)) return;

    const auto rank = mechanics_->rank_of(action);
    // No rank and rank 0 both end the spell; they differ only in the text that is noted.
    if (!rank || *rank == 0) {
        leave_out(cast, rank ? "未学习" : "等级");
        return;
    }
    cast.rank = *rank;
    // Comes after admission and the rank check, so a rejected spell doesn't prime it, but before
    // the check for a miss, so a spell that misses does.
    run_.kit.items.prime_spellblade();
    const bool is_explained = note_spell(run_, action);
    if (!mechanics_->set_up(cast)) return;
    // A miss ends the spell here unless it strengthens an attack.
    if (run_.misses_now() && !cast.strengthens_attack()) return;
    if (mechanics_->replace(cast)) return;
    if (is_explained && !cast["damage"].is_object()) return;
    if (has_damage(cast))
        land(cast);
    else
        mechanics_->stay_uncomputed(cast);
}

bool GenericSimulation::is_admitted(SpellCast& cast) {
    // The cast that carries the profile's damage. With castNumber 2 the first cast is left out,
    // the second counts, and a third must be allowed to repeat.
    const std::uint64_t effective_cast = cast["castNumber"].as_u64().value_or(1);
    // Must come before the comparisons below, since it may raise a lone cast from number 1 to 2.
    if (!cast_twice_in_one(run_, cast)) return false;
    if (cast.number < effective_cast) return leave_out(cast, "其他效果");
    if (!mechanics_->admit(cast)) return false;
    if (cast.number > effective_cast && !cast.repeats_freely && !is_second_half(run_, cast)) {
        if (!may_repeat_after_cooldown(run_, cast.action)) return leave_out(cast, "重复施放");
        combat_.assume("重复施法需冷却完成");
        combat_.require("重复施法需冷却");
    }
    // The damage of such a spell rides on the attack, so "AA" has to be the very next action.
    if (cast.strengthens_attack() && next_action() != "AA") return leave_out(cast, "强化普攻");
    if (cast["requiresPriorAuto"] == Json(true) && !has_attacked_) return leave_out(cast, "中毒条件");
    return true;
}

// The order matters: flat additions come first, the multiplier for health then applies to their
// sum, and only the finished total is split by damage type.
bool GenericSimulation::has_damage(SpellCast& cast) {
    const auto base = valid(formula_value(*cast.spell, "damage", cast.rank, run_.stats));
    if (!base || !cast["damage"].is_object()) return leave_out(cast, "技能效果");
    cast.damage = *base;
    // add_target_health sets cast.upper from cast.damage, so whatever should be in both figures
    // has to be added before it.
    if (!mechanics_->change_base(cast) || !add_own_stats(cast) || !add_target_health(cast) || !amplify_by_health(cast))
        return false;
    mechanics_->change_total(cast);
    const auto expected = damage_of_type(cast["damage"], cast.damage),
               most = damage_of_type(cast["damage"], cast.upper);
    if (!expected || !most) return leave_out(cast, "伤害类型");
    cast.expected = *expected;
    cast.most = *most;
    mechanics_->change_parts(cast);
    return true;
}

// Adds ratio times the champion's own stat for each member: a ratio of 0.5 on a stat of 40 adds
// 20.
bool GenericSimulation::add_own_stats(SpellCast& cast) {
    for (const auto& [stat, ratios] : cast["selfBonusRatios"].members()) {
        const auto ratio = valid(rank_value(cast["selfBonusRatios"], stat, cast.rank));
        if (!ratio) return leave_out(cast, "额外属性");
        // Skipped before the stat is looked up, so an unknown stat with a zero ratio doesn't cost
        // the whole spell.
        if (*ratio == 0) continue;
        const auto own = run_.self.by_name(stat);
        if (!own) return leave_out(cast, "额外属性");
        cast.damage += *ratio * *own;
    }
    return true;
}

// Adds what depends on the target's health or on distance. While health is followed, both figures
// take the same exact amount; otherwise the damage takes the least and upper the most that is
// possible.
bool GenericSimulation::add_target_health(SpellCast& cast) {
    const double full = combat_.profile.target.health;
    const bool is_tracked = combat_.is_tracked();
    const auto read = [&](std::string_view key) {
        return valid(formula_value(*cast.spell, key, cast.rank, run_.stats));
    };
    // Unlike an unreadable ratio, a target without usable health fails the whole run.
    const auto need_health = [&] {
        if (!std::isfinite(full) || full <= 0) run_.fail();
        return !run_.has_failed();
    };

    if (cast[cast.target_health_ratio].is_object()) {
        const auto ratio = read(cast.target_health_ratio);
        if (!ratio) return leave_out(cast, "生命值伤害");
        if (!need_health()) return false;
        cast.damage += *ratio * full;
    }

    cast.upper = cast.damage;
    if (!cast["maximumTravelDamage"].is_null()) {
        const auto farthest = read("maximumTravelDamage");
        if (!farthest || *farthest < cast.damage) return leave_out(cast, "最大飞行伤害");
        // Without followed health, distance opens a range from near to far. With it, the near
        // value stands unless the condition below moves both figures to the far one.
        if (!is_tracked) cast.upper = *farthest;
        if (combat_.is(Condition::max_distance)) cast.damage = cast.upper = *farthest;
    }

    if (!cast["targetCurrentHealthRatio"].is_null()) {
        const auto ratio = read("targetCurrentHealthRatio"), least = read("minimumVariableDamage");
        if (!ratio || !least) return leave_out(cast, "当前生命伤害");
        if (!need_health()) return false;
        // With 2000 full health, 500 known damage, a ratio of 0.1 and a least damage of 60, an
        // untracked run adds 60 to the damage and 150 to upper. A tracked one with 1500 left adds
        // 150 to both.
        const double health = is_tracked ? combat_.target_health() : std::max(full - mechanics_->known_damage(), 0.0);
        const double most = std::max(*least, *ratio * health);
        cast.damage += is_tracked ? most : *least;
        cast.upper += most;
    }

    if (!cast["targetMissingHealthRatio"].is_null()) {
        const auto ratio = read("targetMissingHealthRatio");
        if (!ratio) return leave_out(cast, "已损生命伤害");
        if (!need_health()) return false;
        // At 1500 of 2000 health and a ratio of 0.1, a tracked run adds 50 to both figures. An
        // untracked one adds nothing to the damage and 200 to upper, as if all health were
        // missing.
        const double missing = is_tracked ? full - combat_.target_health() : full;
        if (is_tracked) cast.damage += *ratio * missing;
        cast.upper += *ratio * missing;
    }
    return true;
}

bool GenericSimulation::amplify_by_health(SpellCast& cast) {
    if (cast["conditionalHighMultiplier"].is_null()) return true;
    const auto most = rank_value(*cast.spell, "conditionalHighMultiplier", cast.rank);
    if (!most || *most < 1) return leave_out(cast, "条件增伤");
    // It isn't known whether the condition on health is met, so only the upper figure is
    // multiplied.
    if (!combat_.is_tracked()) {
        cast.upper *= *most;
        return true;
    }
    const auto factor = mechanics_->health_factor(*most);
    // Without a factor the spell still counts, unamplified, and the gap is noted.
    if (!factor) leave_out(cast, "条件增伤情景");
    cast.damage *= factor.value_or(1);
    cast.upper = cast.damage;
    return true;
}

// The order is fixed: attack damage joins the spell before it is recorded, and items and runes
// react only after that.
void GenericSimulation::land(SpellCast& cast) {
    // Judged by the spell's own damage; attack damage added below goes to expected and most, not
    // to upper.
    const bool has_hit = cast.upper > 0;
    const bool strengthens_attack = cast.strengthens_attack();
    if (cast["bonusDamageOnAuto"] == Json(true)) add_attack_damage(cast);
    if (cast["firstStageOnly"] == Json(true) && !mechanics_->is_complete(cast)) leave_out(cast, "其他效果");
    if (const auto text = cast["condition"].as_text()) combat_.assume(*text);
    if (const auto text = cast["voiceCondition"].as_text()) combat_.require(*text);
    if (strengthens_attack) {
        attack_is_taken_ = true;
        note_steelcaps_left_out(combat_);
        const bool is_reckoned = run_.fight.champion == "vayne" && run_.crits.of_champion();
        // An unknown chance counts as 1, so the note is given unless crits are surely impossible.
        if (!is_reckoned && run_.crits.chance().value_or(1) > 0) combat_.leave_out("强化普攻暴击");
    }

    mechanics_->record(cast);
    note_spell_effects(run_, cast.action);
    mechanics_->after_spell(cast);
    // A late spell skips the items and runes, but after_effects below runs for it all the same.
    if (sets_off_effects(run_, cast.action))
        run_.kit.after_action(combat_,
                              {.attack = strengthens_attack, .ability = true, .hit = has_hit, .keystone_hits = 1}, {},
                              nullptr, [&] {
                                  if (has_hit) mechanics_->within_effects(strengthens_attack);
                              });
    mechanics_->after_effects(cast);
}

// Adds one attack to the physical part of both figures.
void GenericSimulation::add_attack_damage(SpellCast& cast) {
    const double damage = run_.stats.attack_damage;
    double factor = 1, upper_factor = 1;
    const auto crits = run_.crits.of_champion();
    const bool is_vaynes = run_.fight.champion == "vayne" && cast.action == "Q";
    const bool has_randuins = combat_.profile.target.has_randuins_omen;
    if (combat_.is_tracked()) {
        factor = upper_factor = run_.crit_factor().value_or(1);
    } else if (is_vaynes && crits) {
        // Here the expected figure takes the reduction by the target's item, while upper keeps the
        // full crit.
        factor = randuin_crit_reduction(*crits, has_randuins);
        upper_factor = crits->upper;
    }
    if (is_vaynes && crits && crits->upper > 1) {
        combat_.assume(attack_crits_assumption());
        if (has_randuins) combat_.assume("目标兰顿的暴击减伤按30%至参考站未减给范围");
        if (has_randuins) combat_.leave_out("兰顿对其他暴击效果的交互");
    }
    cast.expected.physical += damage * factor;
    cast.most.physical += damage * upper_factor;
}

}
