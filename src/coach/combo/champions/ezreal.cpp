/*
 * Turns a tracked W into a mark that deals its damage when a spell or an attack sets it off.
 * replace stores the rank in place of the usual spell handling, and after_spell and on_attack both
 * spend it through set_off_mark. A tracked Q also applies item effects as an attack would, unless
 * there is parity.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Ezreal : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool replace(SpellCast& cast) override {
        if (cast.action != "W" || !is_tracked()) return false;
        mark_rank_ = cast.rank;
        assume("W命中后4秒内需普攻或技能引爆");
        note("伊泽瑞尔W标记与引爆时序未确认");
        return true;
    }

    void after_spell(SpellCast&) override { set_off_mark(); }
    void on_attack(BasicAttack&) override { set_off_mark(); }

    void after_effects(SpellCast& cast) override {
        if (cast.action != "Q" || !is_tracked()) return;
        if (!combat.has_parity()) run.kit.items.apply(combat, {.attack = true}, nullptr);
        note("伊泽瑞尔Q命中特效、冷却与触发顺序未完整核验");
    }

private:
    void set_off_mark() {
        if (!mark_rank_) return;
        // The rank is cleared while it is read, so one W pays out once.
        const DamageParts damage = magic_damage(need_formula("W", "markDamage", std::exchange(mark_rank_, 0)));
        if (!combat.record("伊泽瑞尔W引爆", damage, damage)) run.fail();
    }

    std::uint64_t mark_rank_ = 0;
};

}

MechanicsPtr ezreal(ComboRun& run) { return std::make_unique<Ezreal>(run); }

}
