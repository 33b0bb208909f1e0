/*
 * Takes Q through a cycle of three, adds parts of his own health to W and E, and lets R raise the
 * damage that comes after it. begin sets the start of the cycle, and change_base moves it on with
 * each tracked Q.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Vladimir : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    // From 2 the first Q is the strong one, from 0 the third.
    void begin() override { thirst_ = is(Condition::vladimir_empowered_q) ? 2 : 0; }

    bool change_base(SpellCast& cast) override {
        if (!is_tracked()) return true;
        if (cast.action == "Q") {
            if (thirst_ == 2) cast.damage *= need("Q", "empoweredMultiplier");
            thirst_ = (thirst_ + 1) % 3;
            note("弗拉基米尔Q既有层数、治疗和强化时序未核验");
        } else if (cast.action == "W") {
            // Only a missing value is refused; a known zero passes and adds nothing.
            if (!run.self.bonus_health) return refuse("弗拉基米尔W缺少自身额外生命，伤害未计");
            cast.damage += need("W", "bonusHealthRatio") * *run.self.bonus_health;
            note("弗拉基米尔W生命消耗、治疗和持续时序未计");
        } else if (cast.action == "E") {
            const auto health = run.own().max_health;
            if (!health || *health <= 0) return refuse("弗拉基米尔E缺少自身最大生命，伤害未计");
            const bool is_full = is(Condition::vladimir_full_e);
            // The full charge replaces the damage, so this has to come before the health part is
            // added, or that part would be lost.
            if (is_full) cast.damage = need_formula("E", "chargedDamage", cast.rank);
            cast.damage += *health * need("E", is_full ? "chargedSelfMaxHealthRatio" : "selfMaxHealthRatio");
            note("弗拉基米尔E蓄力、生命消耗与时序未核验");
        }
        return true;
    }

    void record(SpellCast& cast) override {
        if (cast.action != "R") return ChampionMechanics::record(cast);
        deal("弗拉基米尔R爆发", cast);
        const double more = need("R", "damageMultiplier");
        // Comes after the burst, so R doesn't raise its own damage. Both bounds grow by the same
        // factor.
        combat.amplifier *= more;
        combat.upper_amplifier *= more;
        note("弗拉基米尔R增伤持续、治疗与延迟触发时序未核验");
    }

private:
    int thirst_ = 0;  // at 2, the next Q is the strong one
};

}

MechanicsPtr vladimir(ComboRun& run) { return std::make_unique<Vladimir>(run); }

}
