/*
 * Counts Q, spells that strengthen an attack, and attacks as hits, and on every third deals damage
 * by the target's maximum health and lowers its armor. They all go through dent, which keeps the
 * one count.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Vi : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        if (cast.action == "Q" && is(Condition::charged)) cast.damage *= need("Q", "chargeMultiplier", cast.rank);
        return true;
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action == "Q" || cast.strengthens_attack()) dent();
    }
    void on_attack(BasicAttack&) override { dent(); }

private:
    void dent() {
        const auto rank = run.rank("W");
        if (!rank) return note("蔚W等级未知");
        // At rank 0 the test stops before the increment, so hits without W don't count.
        if (*rank == 0 || ++hits_ % 3 != 0) return;
        const auto percent = value("W", "maxHealthPercent", *rank), by_attack = value("W", "bonusADCoefficient", *rank),
                   reduction = value("W", "armorReduction", *rank);
        if (!percent || !by_attack || !reduction || *reduction >= 1) return note("蔚W伤害或减甲公式");
        // The 0.01 turns percent into a share: 4 + 0.03 * 100 is 7 percent, or 140 of 2000 health.
        deal("蔚W三环",
             physical_damage((*percent + *by_attack * stats().bonus_attack_damage) * 0.01 * target_maximum_health()));
        // Comes after the deal, so this hit doesn't profit from its own cut. Cuts multiply: two of
        // 0.2 leave 0.64.
        combat.weakening.armor *= 1 - *reduction;
        assume("蔚W按零层起手，第三次已算命中后减甲");
        note("蔚W同次伤害与减甲顺序未核验");
    }

    int hits_ = 0;
};

}

MechanicsPtr vi(ComboRun& run) { return std::make_unique<Vi>(run); }

}
