/*
 * Raises Q with the stacks gathered so far, and keeps E's damage for the next attack. set_up
 * stores E's rank and refuses the spell itself, on_attack spends that rank, and finish notes an E
 * that no attack followed.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Hecarim : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void begin() override { stacks_ = is(Condition::q_prior_stacks) ? most_stacks : 0; }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "E") return true;
        charge_rank_ = cast.rank;
        return refuse("人马E移速转攻击力及强化普攻时序未核验");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action != "Q") return true;
        need_exactly("Q", "maxStacks", most_stacks);
        // The stacks from before this cast count. At 0.04 each, casts starting from zero are
        // multiplied by 1, 1.04, 1.08 and 1.12, and stay at 1.12.
        cast.damage *= 1 + need_formula("Q", "perStackRatio", cast.rank) * stacks_;
        stacks_ = std::min(stacks_ + 1, most_stacks);
        note("人马Q已有层数与层数持续时间未核验");
        return true;
    }

    void on_attack(BasicAttack& attack) override {
        if (!charge_rank_) return;
        // The rank is spent before the values are checked, so missing data doesn't carry the bonus
        // over to a later attack.
        auto damage = formula("E", "onAttackDamage", std::exchange(charge_rank_, 0));
        const auto farthest = is(Condition::max_distance) ? value("E", "maxDistanceMultiplier") : 1;
        note("人马E距离、移速转攻击力及强化普攻时序未核验");
        if (!damage || !farthest) return;
        const DamageParts charge = physical_damage(*damage * *farthest);
        attack.extra = {"人马E强化", charge, charge};
    }

    void finish() override {
        if (charge_rank_) note("人马E未接普攻，强化伤害未计");
    }

private:
    static constexpr int most_stacks = 3;
    int stacks_ = 0;
    std::uint64_t charge_rank_ = 0;  // of an E that waits for its attack
};

}

MechanicsPtr hecarim(ComboRun& run) { return std::make_unique<Hecarim>(run); }

}
