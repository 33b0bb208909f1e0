/*
 * Refuses a repeated Q unless the Q before it used up a mark left by E or R, and swaps in W's
 * charged damage under its condition. E, Q, Q passes, while Q, E, Q has its second Q refused.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Irelia : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "Q" || cast.number == 1) return true;
        if (!std::exchange(may_surge_again_, false)) return refuse_repeat("艾瑞莉娅再次Q需此前标记重置或等待冷却");
        allow_repeat(cast);
        return true;
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action == "W" && is(Condition::w_charge)) cast.damage = need_formula("W", "chargedDamage", cast.rank);
        return true;
    }

    void after_spell(SpellCast& cast) override {
        if (cast.is({"E", "R"})) has_marked_ = true;
        // Taking the mark here means one mark grants one repeat.
        if (cast.action == "Q") may_surge_again_ = std::exchange(has_marked_, false);
    }

private:
    bool has_marked_ = false;
    bool may_surge_again_ = false;
};

}

MechanicsPtr irelia(ComboRun& run) { return std::make_unique<Irelia>(run); }

}
