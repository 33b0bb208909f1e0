/*
 * Gives every third basic attack the magic damage of W, if W is learned.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Neeko : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override { return cast.action != "W"; }

    void on_attack(BasicAttack& attack) override {
        const std::uint64_t rank = learned("W");
        // Counts before the rank is tested, so attacks 3, 6 and 9 qualify whenever W was learned.
        if (++attacks_ % 3 != 0 || !rank) return;
        const auto more = formula("W", "damage", rank);
        if (!more) return;
        attack.extra = {"妮蔻W被动", magic_damage(*more), magic_damage(*more)};
        note("妮蔻W既有普攻计数及命中特效时序未核验");
    }

private:
    int attacks_ = 0;
};

}

MechanicsPtr neeko(ComboRun& run) { return std::make_unique<Neeko>(run); }

}
