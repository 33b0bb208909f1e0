/*
 * Deals R as four ticks on the first cast and as one burst on the second. change_base puts in the
 * burst's damage and record chooses between the two forms, both by the same is_flare test.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Swain : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        if (!is_flare(cast)) return true;
        // Replaces the damage instead of adding to it, so nothing of the ordinary R number stays
        // in the burst.
        cast.damage = need_formula("R", "demonflareDamage", cast.rank);
        assume("斯维因R二段需开启至少两秒后命中");
        return true;
    }

    void record(SpellCast& cast) override {
        if (cast.action != "R") return ChampionMechanics::record(cast);
        constexpr int ticks = 4;
        if (is_flare(cast)) {
            deal("斯维因R爆发", cast);
        } else {
            // The count is fixed in the code, so it is checked against the data before any tick is
            // dealt.
            need_exactly("R", "assumedTicks", ticks);
            const double tick = need("R", "tickSeconds");
            deal_hits("斯维因R持续伤害", cast, ticks, tick, tick);
        }
        note("斯维因R范围停留、治疗、爆发及持续时序未核验");
    }

private:
    static bool is_flare(const SpellCast& cast) { return cast.action == "R" && cast.number == 2; }
};

}

MechanicsPtr swain(ComboRun& run) { return std::make_unique<Swain>(run); }

}
