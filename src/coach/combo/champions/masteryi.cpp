/*
 * Adds the damage of E and of the passive's second strike to basic attacks. Once E is cast, its
 * rank stays for the rest of the combo. Missing values lead to a note, and attacks on an untracked
 * run neither add damage nor count.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class MasterYi : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action != "E") return true;
        wuju_rank_ = cast.rank;
        assume("E附伤按持续期间普攻计算");
        return false;
    }

    void on_attack(BasicAttack&) override {
        if (!is_tracked()) return;
        if (wuju_rank_) {
            const auto more = formula("E", "onAttackDamage", wuju_rank_);
            if (more)
                deal("剑圣E附伤", true_damage(*more));
            else
                note("剑圣E附伤公式");
        }
        const std::uint64_t every = spell("P")["attackCount"].as_u64().value_or(4);
        // The test for 0 comes first because the remainder by 0 is undefined. With a count of 4,
        // attacks 4 and 8 strike twice.
        if (every > 0 && ++attacks_ % every == 0) {
            const auto ratio = value("P", "extraAttackTotalADRatio");
            if (ratio)
                deal("剑圣被动二连", physical_damage(*ratio * stats().attack_damage));
            else
                note("剑圣被动二连伤害");
        }
        note("剑圣被动二连的命中特效与暴击未计");
    }

    void change_attack(BasicAttack& attack) override { attack.steelcaps = BasicAttack::Steelcaps::reduce_and_note; }

private:
    std::uint64_t wuju_rank_ = 0;
    std::uint64_t attacks_ = 0;
};

}

MechanicsPtr masteryi(ComboRun& run) { return std::make_unique<MasterYi>(run); }

}
