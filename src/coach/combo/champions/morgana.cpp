/*
 * Deals W as ten hits that grow with the target's missing health.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Morgana : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void record(SpellCast& cast) override {
        if (cast.action != "W") return ChampionMechanics::record(cast);
        constexpr int ticks = 10;
        need_exactly("W", "hitCount", ticks);
        need_exactly("W", "tickSeconds", 0.5);
        const double scale = need("W", "missingHealthScale");
        for (int i = 0; i < ticks; ++i) {
            // The factor is the length of a tick, so ten ticks deal five times the cast's damage
            // before scaling.
            deal("莫甘娜W持续伤害", cast, 0.5);
            // Relies on deal() having just put this hit at the back of the list.
            combat.actions.back().missing_health_scale = scale;
        }
        note("莫甘娜W持续命中及与R二段时序未核验");
    }
};

}

MechanicsPtr morgana(ComboRun& run) { return std::make_unique<Morgana>(run); }

}
