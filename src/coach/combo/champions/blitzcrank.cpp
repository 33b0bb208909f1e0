/*
 * Carries Blitzcrank's E over to his next basic attack: the spell stores its rank and ends, and
 * the attack adds the damage and clears the rank.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Blitzcrank : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action == "E") rank_ = cast.rank;
        return cast.action != "E";
    }

    void change_attack(BasicAttack& attack) override {
        if (!rank_) return;
        // Clearing the rank in the same step keeps one E from strengthening two attacks. "E E AA"
        // adds the fist once, at the rank stored last.
        const DamageParts fist = physical_damage(need_formula("E", "damage", std::exchange(rank_, 0)));
        attack.expected += fist;
        attack.upper += fist;
        attack.label = "机器人E强化普攻";
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
    }

    void on_attack(BasicAttack&) override {
        if (is_tracked() && learned("R")) note("机器人R被动闪电及其冷却未计");
    }

    void finish() override {
        if (rank_) note("机器人E未接普攻，强化伤害未计");
    }

private:
    std::uint64_t rank_ = 0;  // of an E that waits for its attack
};

}

MechanicsPtr blitzcrank(ComboRun& run) { return std::make_unique<Blitzcrank>(run); }

}
