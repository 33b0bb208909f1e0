/*
 * Refuses basic attacks as special ones that can't be counted, and leaves the rest to
 * ChampionMechanics.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class UncountedAttacker : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool can_attack() override { return refuse("特殊普攻"); }
};

}

MechanicsPtr uncounted_attacker(ComboRun& run) { return std::make_unique<UncountedAttacker>(run); }

}
