/*
 * Adds physical damage to three attacks after a Q, and gives W a second hit that grows with
 * critical strike chance. set_up stores the Q's rank and count for on_attack.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class XinZhao : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action != "Q") return true;
        // Set and not added to, so a Q never leaves more than three attacks.
        attacks_left_ = 3;
        rank_ = cast.rank;
        return false;
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action != "W" || !is_tracked()) return;
        const auto factor = run.crits.scaled_by_chance(need("W", "followupCritChanceAmp", cast.rank));
        if (!factor) note("赵信W暴击率未知");
        // With the chance unknown, the hit is still dealt, at a factor of 1.
        deal("W二段", physical_damage(need_formula("W", "followupDamage", cast.rank) * factor.value_or(1)));
        note("赵信W分段与符文触发时序未核验");
    }

    void on_attack(BasicAttack&) override {
        if (!is_tracked()) return;
        if (attacks_left_ > 0) {
            // Counted down before the formula is read, so the attack is used up even if no bonus
            // comes of it.
            --attacks_left_;
            const auto more = formula("Q", "bonusDamage", rank_);
            if (more)
                deal("赵信Q强化", physical_damage(*more));
            else
                note("赵信Q强化伤害");
        }
        note("赵信被动伤害和治疗未计");
    }

private:
    int attacks_left_ = 0;
    std::uint64_t rank_ = 0;
};

}

MechanicsPtr xinzhao(ComboRun& run) { return std::make_unique<XinZhao>(run); }

}
