/*
 * Treats a second Q right after the first as movement without damage, and gives the first attack
 * the bonus of a charged E when the condition is set.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Thresh : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    // Right after the first, it only carries him to the target.
    bool admit(SpellCast& cast) override {
        const std::size_t here = combat.position;
        // The number is tested before the index is used: a second Q has a cast before it, which
        // keeps here - 1 in range. Q Q matches, Q E Q doesn't.
        if (cast.action != "Q" || cast.number != 2 || run.fight.actions[here - 1] != "Q" || !is_tracked()) return true;
        if (run.scenario->misses(here - 1)) return refuse("锤石Q二段需要首段命中");
        assume("连续第二个Q按首段命中后的位移计算，不重复计伤害");
        return false;
    }

    void on_attack(BasicAttack& attack) override {
        note("锤石灵魂层数、普攻间充能与被动触发时序未确认");
        const std::uint64_t rank = learned("E");
        // The exchange stands first in the test, so the first attack uses up the chance even if E
        // isn't learned or the condition is off.
        if (std::exchange(has_struck_, true) || !rank || !is(Condition::thresh_first_charged)) return;
        const auto ratio = value("E", "passiveFullChargeADRatio", rank);
        if (!ratio) return;
        const DamageParts more = magic_damage(*ratio * stats().attack_damage);
        attack.extra = {"锤石E满充能附伤", more, more};
        assume("首个普攻按E满充能、零灵魂另算");
    }

private:
    bool has_struck_ = false;
};

}

MechanicsPtr thresh(ComboRun& run) { return std::make_unique<Thresh>(run); }

}
