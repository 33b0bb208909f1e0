/*
 * Adds the passive's blow to the first basic attack, and one burn in finish() if an attack
 * followed W. Further attacks only set the same burn again; they don't stack it.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Nautilus : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action != "W") return true;
        wrath_rank_ = cast.rank;
        return refuse("泰坦W护盾及灼烧刷新未完整计算");
    }

    void on_attack(BasicAttack& attack) override {
        if (wrath_rank_) {
            burning_ = formula("W", "onAttackDamage", wrath_rank_);
            note("泰坦W假设护盾未破，刷新和多次灼烧时序未核验");
        }
        // Sits below the burn, because the first attack after W need not be the first of the
        // combo.
        if (std::exchange(has_struck_, true)) return;
        const DamageParts blow = physical_damage(need_by_level("P", "bonusPhysicalByLevel"));
        attack.extra = {"泰坦被动", blow, blow};
        note("泰坦被动按该目标当前可触发计算，后续冷却未核验");
    }

    void finish() override {
        if (burning_)
            deal("泰坦W灼烧", magic_damage(*burning_));
        else if (wrath_rank_)
            note("泰坦W后无普攻，附伤未计");
    }

private:
    std::uint64_t wrath_rank_ = 0;
    std::optional<double> burning_;
    bool has_struck_ = false;
};

}

MechanicsPtr nautilus(ComboRun& run) { return std::make_unique<Nautilus>(run); }

}
