/*
 * Adds magic damage to the next attack after a spell, and raises Q by level and distance. set_up
 * arms the bonus and on_attack spends it.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Zoe : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        // Comes before the returns, so a W that is refused below arms the bonus too.
        sparkles_ = true;
        if (cast.action != "W" || is(Condition::zoe_w_shard)) return true;
        return refuse("佐伊W拾取碎片与弹体未计");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action != "Q" || !is_tracked()) return true;
        // Added before the multiplier so that it is scaled too: (50 + 10) * 2.5 is 150.
        cast.damage += need_by_level("Q", "levelPart");
        if (is(Condition::max_distance)) cast.damage *= need("Q", "maxMultiplier");
        note("佐伊Q飞行距离与轨迹未确认");
        return true;
    }

    void on_attack(BasicAttack& attack) override {
        // Two spells before an attack give one bonus, and it is spent even if the formula is
        // missing.
        if (!std::exchange(sparkles_, false)) return;
        const auto base = by_level("P", "levelPart"), ratio = value("P", "apRatio");
        if (!base || !ratio) return;
        const DamageParts more = magic_damage(*base + *ratio * stats().ability_power);
        attack.extra = {"佐伊被动附伤", more, more};
        assume("被动按本连招施法后一次普攻触发");
    }

private:
    bool sparkles_ = false;
};

}

MechanicsPtr zoe(ComboRun& run) { return std::make_unique<Zoe>(run); }

}
