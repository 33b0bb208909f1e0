/*
 * Plays a combo action by action on a ComboRun. play() notes the general gaps, then sends each
 * action to a cast, an attack or an item, and stops when the run fails. The champion's mechanics
 * are called at fixed points before, during and after this, so their rules depend on the order of
 * the calls.
 */
#include "coach/combo/generic_simulation.hpp"
#include "coach/combo/combo_texts.hpp"

namespace tarnivel::coach {

bool GenericSimulation::play() {
    const ComboFight& fight = run_.fight;
    if (!fight.profile.is_object()) return false;
    combat_.leave_out(one_of(fight.champion, {"aatrox", "darius", "ekko", "lux"}) ? "其他英雄效果和特殊普攻"
                                                                                  : "英雄被动和特殊普攻");
    combat_.leave_out("未计算的装备与符文效果");
    combat_.leave_out("目标状态及双抗变化");
    combat_.assume(formulas_assumption());
    mechanics_->begin();
    for (std::size_t i = 0; i < fight.actions.size() && !run_.has_failed(); ++i) {
        run_.begin_action(i);
        if (!act(fight.actions[i])) return false;
    }
    run_.begin_action(combat_.position);  // with what the last action has gained
    mechanics_->finish();
    run_.kit.add_notes(combat_);
    mechanics_->finish_last();
    return !run_.has_failed();
}

// False ends the play without a result. IGNITE is accepted but does nothing here.
bool GenericSimulation::act(std::string_view action) {
    if (one_of(action, {"Q", "W", "E", "R"}))
        cast(action);
    else if (action == "AA")
        attack();
    else if (action == "ITEM1")
        run_.use_item(0, "装备1主动效果");
    else if (action == "ITEM3")
        run_.use_item(2, "装备3主动效果");
    else if (action == "ITEMAUTO")
        run_.use_item(0, "装备主动效果");
    else
        return action == "IGNITE";  // whoever asks adds its damage
    return true;
}

void GenericSimulation::attack() {
    has_attacked_ = true;
    // The exchange comes first, so a held attack uses up one AA even when the mechanics forbid
    // attacking; the next AA is free again.
    if (std::exchange(attack_is_taken_, false) || !mechanics_->can_attack()) return;
    BasicAttack attack = plain_attack();
    mechanics_->change_attack(attack);
    // An attack that the mechanics have given a label of its own gets no notes on ordinary
    // critical strikes.
    if (attack.label == BasicAttack().label) note_critical_strikes();

    const DamageParts plain = attack.expected;
    if (attack.steelcaps != BasicAttack::Steelcaps::only_note) {
        attack.expected = after_steelcaps(combat_, plain, attack.expected);
        // With tracked health there is one outcome, so upper takes the reduced value; otherwise it
        // stays unreduced.
        attack.upper = combat_.is_tracked() ? attack.expected : attack.upper;
    }
    if (attack.steelcaps != BasicAttack::Steelcaps::reduce) note_steelcaps_left_out(combat_);
    combat_.record(std::string(attack.label), attack.expected, attack.upper);
    mechanics_->on_attack(attack);
    if (attack.sets_off_effects)
        run_.kit.after_action(combat_, {.attack = true, .keystone_hits = 1}, attack.extra, nullptr,
                              [&] { mechanics_->within_effects(true); });
    mechanics_->after_attack(attack);
}

// crit_factor() reads the scenario, so it is asked only when health is tracked, and an unknown
// factor counts as 1. Untracked, 100 attack damage at a chance of 0.5 without Infinity Edge gives
// 100 expected and 200 upper.
BasicAttack GenericSimulation::plain_attack() const {
    const DamageParts damage = physical_damage(run_.stats.attack_damage);
    if (combat_.is_tracked()) {
        const double factor = run_.crit_factor().value_or(1);
        return {.expected = damage * factor, .upper = damage * factor};
    }
    const auto factors = run_.crits.of_champion().value_or(CritFactors());
    return {.expected = damage * randuin_crit_reduction(factors, combat_.profile.target.has_randuins_omen),
            .upper = damage * factors.upper};
}

void GenericSimulation::note_critical_strikes() const {
    if (combat_.is_tracked() && !run_.crit_factor())
        combat_.leave_out(run_.fight.champion == "yone" ? "永恩暴击规则" : "普通攻击暴击规则");
    const auto factors = run_.crits.of_champion();
    // Without a possible critical strike there is nothing to assume about one.
    if (!factors || factors->upper <= 1) return;
    if (combat_.profile.target.has_randuins_omen) {
        combat_.assume("目标兰顿的暴击减伤按30%至参考站未减给范围");
        combat_.leave_out("兰顿对其他暴击效果的交互");
    }
    combat_.assume(attack_crits_assumption());
}

}
