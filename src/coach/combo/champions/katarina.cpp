/*
 * Counts the daggers from Q and W and, in finish(), deals pickup damage for as many of them as the
 * conditions say were picked up.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Katarina : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action != "W") return true;
        ++daggers_;
        return refuse("卡特琳娜W匕首落点和移速未确认");
    }

    void after_spell(SpellCast& cast) override { daggers_ += cast.action == "Q"; }

    void finish() override {
        if (daggers_ == 0) return;
        // The conditions only cap the count: two_daggers with three daggers gives min(3, 2) = 2,
        // and with a single one it gives 1. With both conditions set, two_daggers wins.
        const int picked_up = is(Condition::two_daggers) ? std::min(daggers_, 2) : is(Condition::one_dagger) ? 1 : 0;
        if (picked_up == 0) return note("卡特琳娜匕首拾取伤害未计");
        const double damage = need_by_level("P", "baseByLevel") +
                              need_by_level("P", "apRatiosByLevel") * stats().ability_power +
                              need("P", "bonusADRatio") * stats().bonus_attack_damage;
        for (int i = 0; i < picked_up; ++i) deal("卡特琳娜匕首拾取", magic_damage(damage));
        note("卡特琳娜匕首落点、拾取、冷却缩减与结算时序未核验");
    }

private:
    int daggers_ = 0;
};

}

MechanicsPtr katarina(ComboRun& run) { return std::make_unique<Katarina>(run); }

}
