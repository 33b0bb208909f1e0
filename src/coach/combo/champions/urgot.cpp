/*
 * Counts W as separate shots, and lets one leg blast go off with the first W shot or attack. A
 * later R deals no damage: set_up tests whether the target is low enough and refuses either way,
 * with a different reason.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Urgot : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    // The second R drags in whoever has little health left; it has no damage of its own.
    bool set_up(SpellCast& cast) override {
        if (cast.action != "R" || cast.number == 1) return true;
        // With 2000 maximum health and a ratio of 0.25, 500 is still too much and 499 passes. The
        // health is the one left at this point of the combo.
        if (combat.target_health() >= need("R", "executeHealthRatio") * target_maximum_health())
            return refuse("厄加特R处决需首段命中及模拟生命低于25%");
        assume("R处决未计时其他伤害假设目标仍可受击");
        return refuse("厄加特R模拟处决未折算为伤害");
    }

    void record(SpellCast& cast) override {
        if (cast.action != "W") return ChampionMechanics::record(cast);
        const bool is_full = is(Condition::urgot_w_full);
        const int shots = is_full ? 12 : 3;
        // The shots are fixed in the code, so the count in use is checked against the data first.
        need_exactly("W", is_full ? "fullShots" : "baseShots", shots);
        for (int i = 0; i < shots; ++i) {
            deal("厄加特W一发", cast);
            // Called after each shot, but has_blasted_ lets one blast through at most, shared with
            // on_attack.
            blast();
        }
        note("厄加特W持续、目标锁定及命中特效未完整计算");
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action == "R" && is_tracked()) note("厄加特R处决与控制未完整计算");
    }

    void on_attack(BasicAttack&) override { blast(); }

private:
    void blast() {
        if (has_blasted_ || !is(Condition::urgot_one_leg)) return;
        has_blasted_ = true;
        deal("厄加特一条腿霰弹",
             physical_damage(need_by_level("P", "targetMaxHealthLevelPart") * target_maximum_health() +
                             need_by_level("P", "totalADLevelPart") * stats().attack_damage));
    }

    bool has_blasted_ = false;
};

}

MechanicsPtr urgot(ComboRun& run) { return std::make_unique<Urgot>(run); }

}
