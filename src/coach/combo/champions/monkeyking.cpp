/*
 * Shreds the target's armor once a Q has been cast, for the benefit of the hits that follow it.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class MonkeyKing : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void after_spell(SpellCast& cast) override {
        if (cast.action == "Q") shred_armor(cast, "悟空Q减甲按3秒内后续命中计算", "悟空Q减甲");
    }
};

}

MechanicsPtr monkeyking(ComboRun& run) { return std::make_unique<MonkeyKing>(run); }

}
