/*
 * Replaces an attack's damage with the sum of four pellets, the first in full and three at a
 * reduced share. Attacks are refused when untracked.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Graves : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool can_attack() override { return is_tracked() || refuse("特殊普攻"); }

    void change_attack(BasicAttack& attack) override {
        need_exactly("P", "bulletCount", 4);
        // The check above ties the data to the 3 written here. A multiplier of 0.33 gives 1.99
        // times the first pellet.
        const double pellets = 1 + 3 * need("P", "additionalBulletMultiplier");
        const double ratio = need_by_level("P", "firstBulletTotalADRatioByLevel");
        attack.expected = attack.upper = physical_damage(stats().attack_damage * ratio * pellets);
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
        note("男枪弹丸命中、装填、暴击及命中特效时序未核验");
    }
};

}

MechanicsPtr graves(ComboRun& run) { return std::make_unique<Graves>(run); }

}
