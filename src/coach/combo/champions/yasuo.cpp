/*
 * Gives Q its critical strike part while its base damage is worked out, and leaves the rest to
 * ChampionMechanics.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Yasuo : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        if (cast.action == "Q") add_critical_strike(cast);
        return true;
    }
};

}

MechanicsPtr yasuo(ComboRun& run) { return std::make_unique<Yasuo>(run); }

}
