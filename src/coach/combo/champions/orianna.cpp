/*
 * Adds magic damage to basic attacks that grows with the attacks before, up to a cap.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Orianna : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void on_attack(BasicAttack& attack) override {
        // With 0.2 a stack and at most 2, the factors run 1, 1.2, 1.4, 1.4. std::min needs both
        // arguments of one type, hence the double count.
        const double wound = 1 + need("P", "perStackMultiplier") * std::min(need("P", "maximumStacks"), attacks_);
        const DamageParts more =
            magic_damage((need_by_level("P", "baseByLevel") + need("P", "apRatio") * stats().ability_power) * wound);
        attack.extra = {"发条被动", more, more};
        ++attacks_;
        note("发条被动按零层起手且连续普攻间隔不超过4秒");
    }

private:
    double attacks_ = 0;
};

}

MechanicsPtr orianna(ComboRun& run) { return std::make_unique<Orianna>(run); }

}
