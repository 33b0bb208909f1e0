/*
 * Reckons Anivia's Q explosion, her growing R and the stronger E on a chilled target. Q and R set
 * the chill when they are recorded, and E reads it when its base is reckoned, so "Q E" gains the
 * multiplier and "E Q" doesn't.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Anivia : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        // The second cast is the explosion itself, so its formula replaces the base instead of
        // adding to it.
        if (cast.action == "Q" && cast.number == 2) cast.damage = need_formula("Q", "explosionDamage", cast.rank);
        if (cast.action == "E" && is_chilled_ && is_tracked()) cast.damage *= need("E", "chilledMultiplier");
        return true;
    }

    void record(SpellCast& cast) override {
        if (cast.action == "Q") {
            deal(cast.number == 2 ? "艾尼维亚Q爆炸" : "Q", cast);
            // A lone Q gets its explosion here; with two in the combo the second cast brings it,
            // and adding it here would count it twice.
            if (run.fight.count("Q") == 1)
                deal("艾尼维亚Q爆炸", magic_damage(need_formula("Q", "explosionDamage", cast.rank)));
            note("艾尼维亚Q穿过、爆炸及冰冻持续时序未核验");
        } else if (cast.action == "R") {
            record_storm(cast);
        } else {
            return ChampionMechanics::record(cast);
        }
        is_chilled_ = true;
    }

private:
    // The storm grows for a while, and its damage with it.
    void record_storm(const SpellCast& cast) const {
        constexpr int ticks_of_full_storm = 6;
        // The spell's damage is scaled by the tick length. With a tick of 0.5, a growth of 1.5 and
        // a full multiplier of 3, the first hit has the factor 0.5 * (1/3 * 2 + 1) = 0.83, and
        // from the third on it stays at 1.5.
        const double tick = need("R", "tickSeconds"), growth = need("R", "growthSeconds"),
                     full = need("R", "fullMultiplier");
        if (is(Condition::r_full_storm)) {
            need_exactly("R", "fullScenarioTicks", ticks_of_full_storm);
            for (int n = 1; n <= ticks_of_full_storm; ++n)
                deal(fmt::format("艾尼维亚R第{}段", n), cast,
                     tick * (std::min(tick * n / growth, 1.0) * (full - 1) + 1));
        } else {
            deal("艾尼维亚R第1段", cast, tick);
        }
        note("艾尼维亚R成长曲线、持续命中及蓝耗时序未核验");
    }

    bool is_chilled_ = false;
};

}

MechanicsPtr anivia(ComboRun& run) { return std::make_unique<Anivia>(run); }

}
