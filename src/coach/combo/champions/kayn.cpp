/*
 * Lets R through only once a Q or W has marked the target, and in Darkin form bases the damage of
 * Q and R on the target's maximum health.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Kayn : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        return cast.action != "R" || has_marked_ || refuse("凯隐R需要此前伤害标记");
    }

    bool change_base(SpellCast& cast) override {
        if (!cast.is({"Q", "R"}) || !is(Condition::darkin_form)) return true;
        const double share = need(cast.action, "darkinTargetMaxHealthBase") +
                             need(cast.action, "darkinTargetMaxHealthBonusADRatio") * stats().bonus_attack_damage;
        // Assigned, not added, so the damage the cast came with is dropped: a share of 0.1 against
        // 2000 health makes 200.
        cast.damage = share * target_maximum_health();
        if (cast.action == "Q") cast.damage += need("Q", "darkinTotalADRatio") * stats().attack_damage;
        return true;
    }

    void after_spell(SpellCast& cast) override { has_marked_ |= cast.is({"Q", "W"}); }

private:
    bool has_marked_ = false;
};

}

MechanicsPtr kayn(ComboRun& run) { return std::make_unique<Kayn>(run); }

}
