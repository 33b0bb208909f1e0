/*
 * Replaces a tracked R with four shots dealt one after another. Each shot reads the missing health
 * afresh, so the order of the loop matters.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Jhin : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool replace(SpellCast& cast) override {
        constexpr int shots = 4;
        if (cast.action != "R" || !is_tracked()) return false;
        const double damage = need_formula("R", "damage", cast.rank), more = need("R", "missingHealthScale");
        for (int shot = 1; shot <= shots; ++shot) {
            const double last = shot == shots ? need("R", "lastShotMultiplier") : 1;
            deal(fmt::format("烬R第{}发", shot),
                 physical_damage(damage * (1 + more * combat.missing_health_share()) * last));
            // Effects are set off by the first shot alone.
            if (shot == 1) set_off_effects();
        }
        assume("R假设最多四发依次命中，按模拟已损生命估算");
        require("R需命中");
        note("烬R已损生命插值、命中数量及触发时序未核验");
        return true;
    }
};

}

MechanicsPtr jhin(ComboRun& run) { return std::make_unique<Jhin>(run); }

}
