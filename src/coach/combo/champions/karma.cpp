/*
 * Holds the rank of an R until a later spell spends it: a Q then deals two extra magic hits at
 * that rank.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Karma : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action == "R") mantra_ = cast.rank;
        // An E drops the stored rank, so the Q in R, E, Q gets no extra hits.
        if (cast.action == "E") mantra_ = 0;
        return cast.action != "R";
    }

    void record(SpellCast& cast) override {
        // Taken before looking at the action, so whichever spell is recorded next spends the rank,
        // even if it is no Q.
        const std::uint64_t mantra = std::exchange(mantra_, 0);
        ChampionMechanics::record(cast);
        if (cast.action != "Q" || !mantra) return;
        deal("卡尔玛RQ强化", magic_damage(need_formula("R", "impactDamage", mantra)));
        deal("卡尔玛RQ爆炸", magic_damage(need_formula("R", "fieldDamage", mantra)));
        note("卡尔玛RQ范围、延迟命中与触发时序未核验");
    }

    void finish() override {
        if (mantra_) note("卡尔玛R未接技能，强化伤害未计");
    }

private:
    std::uint64_t mantra_ = 0;  // the rank of an R that waits for its spell
};

}

MechanicsPtr karma(ComboRun& run) { return std::make_unique<Karma>(run); }

}
