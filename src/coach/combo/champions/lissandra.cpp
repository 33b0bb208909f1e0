/*
 * Accepts an E only as its first cast and refuses later ones, with a reason that depends on
 * whether E is learned.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Lissandra : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "E" || cast.number == 1) return true;
        return refuse(learned("E") ? "丽桑卓E二段仅位移，位移时机未核验" : "丽桑卓E未学习或等级未知");
    }
};

}

MechanicsPtr lissandra(ComboRun& run) { return std::make_unique<Lissandra>(run); }

}
