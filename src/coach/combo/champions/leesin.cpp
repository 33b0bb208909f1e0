/*
 * Treats the second Q as a recast that needs an earlier Q to have gone through and grows with the
 * target's missing health.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class LeeSin : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "Q" || cast.number != 2) return true;
        allow_repeat(cast);
        return has_hit_ || refuse_repeat("盲僧Q二段需要一段先命中");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action != "Q" || cast.number != 2) return true;
        // Takes the place of the first Q's damage: at a scale of 1 and a missing share of 0.4, the
        // recast formula counts 1.4 times.
        cast.damage = need_formula("Q", "recastDamage", cast.rank) *
                      (1 + need("Q", "recastMissingHealthScale", cast.rank) * combat.missing_health_share());
        return true;
    }

    void after_spell(SpellCast& cast) override { has_hit_ |= cast.action == "Q"; }

private:
    bool has_hit_ = false;
};

}

MechanicsPtr leesin(ComboRun& run) { return std::make_unique<LeeSin>(run); }

}
