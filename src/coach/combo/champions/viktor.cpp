/*
 * Replaces the damage of the next attack after a Q with the Q's own formula, and refuses any R
 * past the first. after_spell stores the rank, change_attack spends it, and finish notes one left
 * over.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Viktor : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        return cast.action != "R" || cast.number == 1 || refuse("维克托R再次施放仅移动风暴，时序未计");
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action == "Q") charge_rank_ = cast.rank;
    }

    void change_attack(BasicAttack& attack) override {
        if (!charge_rank_) return;
        // Nothing of the plain attack's damage stays. Reading the rank also zeroes it, so the
        // attack after this one is a plain one again.
        attack.expected = attack.upper =
            magic_damage(need_formula("Q", "attackDamage", std::exchange(charge_rank_, 0)));
        attack.label = "维克托Q强化普攻";
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
    }

    void finish() override {
        if (charge_rank_) note("维克托Q未接普攻，强化伤害未计");
    }

private:
    std::uint64_t charge_rank_ = 0;  // of a Q that waits for its attack
};

}

MechanicsPtr viktor(ComboRun& run) { return std::make_unique<Viktor>(run); }

}
