/*
 * Adds a second Q hit at half strength, and three bolts from Pix to basic attacks. An E sends him
 * to the target, and since nothing here lowers that flag, later attacks go without the bolts.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Lulu : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void after_spell(SpellCast& cast) override {
        if (cast.action == "Q") {
            deal("璐璐Q第二弹", cast, 0.5);
            assume("Q假设两发均命中");
            require("Q两发命中");
        } else if (cast.action == "E") {
            pix_is_away_ = true;
            assume("E对敌后皮克斯暂在目标身上");
        } else {
            return;
        }
        note("璐璐皮克斯位置、弹道及E持续时间未确认");
    }

    void on_attack(BasicAttack&) override {
        constexpr int bolts = 3;
        if (pix_is_away_) return;
        const double bolt = need_by_level("P", "boltBaseByLevel") + need("P", "boltApRatio") * stats().ability_power;
        // The bolts go in as a single hit of three times the damage.
        deal("璐璐皮克斯三发", magic_damage(bolt * bolts));
        assume("假设皮克斯在身边且三发命中");
    }

private:
    bool pix_is_away_ = false;  // on the target
};

}

MechanicsPtr lulu(ComboRun& run) { return std::make_unique<Lulu>(run); }

}
