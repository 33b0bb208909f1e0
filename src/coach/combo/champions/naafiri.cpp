/*
 * Treats Q as pairs of daggers: the first starts a bleed, and the second finds the target bleeding
 * and uses another formula. The bleeds are summed and dealt together in finish(). W raises her
 * attack damage and deals none itself.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Naafiri : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "Q" || cast.number == 1) return true;
        // Without a recastLimit the limit is 1, which refuses the second Q.
        if (cast.number > cast["recastLimit"].as_u64().value_or(1))
            return refuse_repeat("纳亚菲利Q二段次数超出本次施放上限");
        allow_repeat(cast);
        return true;
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "W") return true;
        run.gain_attack_damage(need("W", "selfTotalADRatio", cast.rank) * stats().attack_damage);
        combat.adjust("W后攻击力", stats().attack_damage);
        return refuse("纳亚菲利W增攻持续、狼群与不可选中未核验");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action == "Q" && is_bleeding_) cast.damage = need_formula("Q", "secondMinimumDamage", cast.rank);
        return true;
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action != "Q") return;
        // Only the first dagger of a pair adds a bleed, so four Qs make two. The flag must flip
        // after this test.
        if (!is_bleeding_) bleeding_ += need_formula("Q", "bleedDamage", cast.rank);
        is_bleeding_ = !is_bleeding_;  // the second dagger of a pair finds a bleeding target
        note("纳亚菲利Q流血时序、二段已损生命增伤及治疗未完整计算");
    }

    void finish() override {
        if (bleeding_ > 0) deal("纳亚菲利Q流血", physical_damage(bleeding_));
    }

private:
    bool is_bleeding_ = false;
    double bleeding_ = 0;
};

}

MechanicsPtr naafiri(ComboRun& run) { return std::make_unique<Naafiri>(run); }

}
