/*
 * Scales Q and R with critical strike chance, and adds a share of the target's current health to
 * attacks. A Q, W or R also readies a second hit: on_attack works out its damage and after_attack
 * deals it.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Viego : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        if (!cast.is({"Q", "R"}) || !is_tracked()) return true;
        const auto amplification = rank_value(*cast.spell, "critChanceAmp", cast.rank);
        const auto factor = amplification ? run.crits.scaled_by_chance(*amplification) : std::nullopt;
        if (!factor) note("佛耶戈技能暴击率增伤未知");
        // Without a known factor, the damage stays unscaled.
        cast.damage *= factor.value_or(1);
        return true;
    }

    void after_spell(SpellCast& cast) override { strikes_twice_ |= cast.is({"Q", "W", "R"}); }

    void on_attack(BasicAttack& attack) override {
        // Has to come before the returns below, or after_attack could deal a hit that was left
        // from an earlier attack.
        second_.reset();
        const auto rank = run.rank("Q");
        if (!rank) return note("佛耶戈Q等级未知");
        if (*rank == 0 || !is_tracked()) return;
        const auto share = value("Q", "currentHealthOnAttack", *rank);
        if (share && *share >= 0 && *share <= 1) {
            // Uses the health left at this attack, so the bonus shrinks as the target loses
            // health: a share of 0.05 gives 50 at 1000 and 40 at 800.
            const DamageParts more = physical_damage(*share * combat.target_health());
            attack.extra = {"佛耶戈Q被动", more, more};
        }
        // Several spells before an attack ready one second hit, and it is used up even if its
        // formula is missing.
        if (std::exchange(strikes_twice_, false)) {
            second_ = formula("Q", "secondAttackDamage", *rank);
            if (!second_) note("佛耶戈二连伤害公式");
        }
        note("佛耶戈普攻附伤结算顺序、二连命中特效与治疗未核验");
    }

    void after_attack(BasicAttack&) override {
        if (second_) deal("佛耶戈Q二连", physical_damage(*std::exchange(second_, {})));
    }

private:
    bool strikes_twice_ = false;
    std::optional<double> second_;
};

}

MechanicsPtr viego(ComboRun& run) { return std::make_unique<Viego>(run); }

}
