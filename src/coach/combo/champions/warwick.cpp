/*
 * Adds magic damage to each tracked attack from his level, bonus attack damage and ability power.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Warwick : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void on_attack(BasicAttack& attack) override {
        if (!is_tracked()) return;
        const auto base = by_level("P", "baseByLevel"), by_attack = value("P", "bonusADRatio"),
                   by_power = value("P", "abilityPowerRatio");
        // One missing value drops the whole extra, so no partial sum is shown. With all three, 20
        // + 0.15 * 100 + 0.1 * 50 gives 40.
        if (!base || !by_attack || !by_power) return note("狼人被动伤害");
        const DamageParts more =
            magic_damage(*base + *by_attack * stats().bonus_attack_damage + *by_power * stats().ability_power);
        attack.extra = {"狼人被动", more, more};
        note("狼人被动治疗及低生命效果未计");
    }
};

}

MechanicsPtr warwick(ComboRun& run) { return std::make_unique<Warwick>(run); }

}
