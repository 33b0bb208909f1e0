/*
 * Strengthens the first tracked basic attack through the passive, and raises attack damage after a
 * Q for the actions that follow.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Nocturne : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void on_attack(BasicAttack& attack) override {
        // The order matters: an untracked attack returns before the exchange and so doesn't use up
        // the passive.
        if (!is_tracked() || std::exchange(has_struck_, true)) return;
        const auto ratio = value("P", "totalADRatio");
        if (!ratio || *ratio < 1) return note("梦魇被动伤害");
        // The attack itself already covers a ratio of 1, so 1.2 adds just 0.2 of the attack
        // damage.
        const DamageParts blades = physical_damage((*ratio - 1) * stats().attack_damage);
        attack.extra = {"梦魇被动", blades, blades};
        note("梦魇被动治疗、暴击及后续冷却未核验");
    }

    void after_effects(SpellCast& cast) override {
        if (cast.action != "Q" || !is_tracked()) return;
        const auto more = value("Q", "trailBonusAD", cast.rank);
        if (!more || *more < 0) return note("梦魇Q轨迹攻击力");
        run.gain_attack_damage(*more);
        combat.adjust("Q轨迹攻击力", stats().bonus_attack_damage);
        assume("后续动作按站在Q轨迹上计算");
    }

private:
    bool has_struck_ = false;
};

}

MechanicsPtr nocturne(ComboRun& run) { return std::make_unique<Nocturne>(run); }

}
