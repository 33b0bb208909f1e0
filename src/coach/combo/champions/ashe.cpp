/*
 * Turns Ashe's Q into a lasting change of her basic attacks. Q keeps its rank and ends without
 * damage; the rank is not cleared, so each attack after it is strengthened, not just the next.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Ashe : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action != "Q") return true;
        rank_ = cast.rank;
        return refuse("艾希Q需要事先四层，持续与冰霜被动未核验");
    }

    void change_attack(BasicAttack& attack) override {
        // Rank 0 means no Q yet. A missing ratio leaves the attack ordinary and was_used_ unset,
        // so finish still leaves its note.
        const auto ratio = rank_ ? value("Q", "attackTotalADRatio", rank_) : std::nullopt;
        if (!ratio || *ratio < 1) return;
        attack.expected = attack.upper = physical_damage(stats().attack_damage * *ratio);
        attack.label = "艾希Q强化普攻";
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
        note("艾希Q既有层数、持续时序、被动及多段命中特效未核验");
        was_used_ = true;
    }

    void finish() override {
        if (rank_ && !was_used_) note("艾希Q未接普攻，强化伤害未计");
    }

private:
    std::uint64_t rank_ = 0;
    bool was_used_ = false;
};

}

MechanicsPtr ashe(ComboRun& run) { return std::make_unique<Ashe>(run); }

}
