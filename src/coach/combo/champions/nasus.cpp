/*
 * Scales Q by the critical factor and breaks E and R into single hits. record() hands those two to
 * their own methods, which check that the data agrees with the hit counts fixed in the code before
 * dealing damage.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Nasus : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void change_parts(SpellCast& cast) override {
        if (cast.action != "Q" || !is_tracked()) return;
        const double factor = run.crit_factor().value_or(1);
        // With no critical factor the 1 leaves Q as it is; only the physical part is scaled.
        cast.expected.physical *= factor;
        cast.most.physical *= factor;
    }

    void record(SpellCast& cast) override {
        if (cast.action == "E")
            record_fire(cast);
        else if (cast.action == "R")
            record_sands(cast);
        else
            ChampionMechanics::record(cast);
    }

private:
    void record_fire(const SpellCast& cast) const {
        constexpr int seconds = 5;
        need_exactly("E", "dotSeconds", seconds);
        const double left = 1 - need("E", "armorShred", cast.rank);
        deal("E", cast);
        const double second =
            need("E", "dotBasePerSecond", cast.rank) + need("E", "dotAPPerSecond") * stats().ability_power;
        for (int i = 0; i < seconds; ++i) deal("内瑟斯E持续伤害", magic_damage(second));
        // Comes after E's own hits, so only later actions profit. Shreds multiply: 0.8 twice
        // leaves 0.64 of the armor.
        combat.weakening.armor *= left;
        assume("E命中并假设后续动作期间目标在减甲范围");
        assume("E持续伤害按五秒全中");
        note("内瑟斯E减甲与持续命中时序未核验");
    }

    void record_sands(const SpellCast& cast) const {
        constexpr int ticks = 4;
        constexpr double tick_seconds = 0.5;
        need_exactly("R", "assumedTicks", ticks);
        need_exactly("R", "tickSeconds", tick_seconds);
        const double share = need("R", "maxHealthRatioPerSecond", cast.rank) +
                             need("R", "maxHealthAPRatioPerSecond") * stats().ability_power;
        // The share is per second and a tick lasts half of one: 0.04 of 2000 health makes 40 a
        // tick, 160 over the four.
        for (int i = 0; i < ticks; ++i)
            deal("内瑟斯R持续伤害", magic_damage(share * target_maximum_health() * tick_seconds));
        assume("R范围持续命中按两秒假设");
        note("内瑟斯R范围持续、自身生命双抗和Q冷却未计");
    }
};

}

MechanicsPtr nasus(ComboRun& run) { return std::make_unique<Nasus>(run); }

}
