/*
 * Reckons Camille's second Q, the outer edge of her W and the damage her R adds to attacks.
 * quick_steps_ rises after a Q is done, so while it is 1 the Q at hand is the second; the base and
 * the record both rely on that order. R deals nothing itself, but its rank stays for the attacks
 * that follow.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Camille : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        // number includes missed casts and quick_steps_ doesn't, so the second cast is free of the
        // cooldown only if the first went through.
        if (cast.action == "Q" && cast.number == 2 && quick_steps_ == 1) allow_repeat(cast);
        return true;
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "R") return true;
        ultimatum_ = cast.rank;
        return refuse("卡蜜尔R锁定持续、附伤与不可选中时序未核验");
    }

    bool change_base(SpellCast& cast) override {
        if (!is_second_step(cast)) return true;
        assume("Q二段需在重施窗口内命中");
        if (!is(Condition::camille_q2_ramped)) return true;
        cast.damage *= need("Q", "q2BonusMultiplier");
        assume("Q二段需首下后至少1.5秒且在重施窗口内");
        return true;
    }

    void record(SpellCast& cast) override {
        if (is_second_step(cast) && is(Condition::camille_q2_ramped)) {
            // Clamped so that neither part can turn negative. At a share of 0.6, 200 physical
            // becomes 120 pure and 80 physical; pure must be raised first, while the physical part
            // is still whole.
            const double share = std::clamp(need_by_level("Q", "q2ConversionLevelPart"), 0.0, 1.0);
            for (DamageParts* parts : {&cast.expected, &cast.most}) {
                parts->pure += share * parts->physical;
                parts->physical *= 1 - share;
            }
            note("卡蜜尔Q二段附加装备转真实伤害和时序未核验");
        }
        ChampionMechanics::record(cast);
        if (cast.action != "W" || !is(Condition::camille_w_outer)) return;
        // A ratio of 0.06 and 0.0003 for each of 100 bonus attack damage make 0.09, or 180 of 2000
        // maximum health.
        const double share =
            need("W", "outerMaxHealthRatio", cast.rank) + need("W", "outerBonusADRatio") * stats().bonus_attack_damage;
        deal("卡蜜尔W外圈", physical_damage(share * target_maximum_health()));
        note("卡蜜尔W外圈位置与治疗未确认");
    }

    void after_spell(SpellCast& cast) override { quick_steps_ += cast.action == "Q"; }

    void on_attack(BasicAttack&) override {
        if (!ultimatum_) return;
        if (!is_tracked()) return run.fail();
        // Takes the health the target has at this attack, not its maximum, so the attack's place
        // in the combo changes the damage.
        deal("卡蜜尔R附伤", magic_damage(need("R", "onAttackCurrentHealthRatio", ultimatum_) * combat.target_health()));
    }

private:
    bool is_second_step(const SpellCast& cast) const { return cast.action == "Q" && quick_steps_ == 1; }

    int quick_steps_ = 0;
    std::uint64_t ultimatum_ = 0;  // the rank of an R that holds the target
};

}

MechanicsPtr camille(ComboRun& run) { return std::make_unique<Camille>(run); }

}
