/*
 * Stores a charge for each spell that is set up, at most three, and spends one per attack to
 * replace that attack's damage.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Sylas : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast&) override {
        // Five spells in a row leave three charges, so the fourth attack after them is a plain
        // one.
        charges_ = std::min(charges_ + 1, 3);
        return true;
    }

    // His chains take the place of the attack's own damage.
    void change_attack(BasicAttack& attack) override {
        if (charges_ == 0) return;
        --charges_;
        // Both bounds get the same number: 100 attack damage at 1.3 and 50 ability power at 0.2
        // give 140.
        attack.expected = attack.upper = magic_damage(need("P", "totalADRatio") * stats().attack_damage +
                                                      need("P", "apRatio") * stats().ability_power);
        attack.label = "塞拉斯被动";
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
        assume("塞拉斯技能后4秒内接强化普攻");
        note("塞拉斯被动既有层数和装备触发顺序未核验");
    }

private:
    int charges_ = 0;
};

}

MechanicsPtr sylas(ComboRun& run) { return std::make_unique<Sylas>(run); }

}
