/*
 * Takes the damage of Q and of the tentacle that can answer a W from one formula, slam, and bases
 * a tracked W on the target's maximum health. A missing slam value goes through run.need for Q,
 * while for the tentacle it only leads to a note.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Illaoi : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        if (cast.action == "Q") {
            cast.damage = run.need(slam(cast.rank));
            note("俄洛伊触手位置、连续命中与治疗未核验");
        } else if (cast.action == "W" && is_tracked()) {
            const double share = need("W", "targetMaxHealthRatio", cast.rank) +
                                 need("W", "targetMaxHealthTotalADRatio") * stats().attack_damage;
            // With 2000 maximum health and a share of 0.05 this is 100, unless the minimum is
            // higher.
            cast.damage = std::max(need("W", "minimum", cast.rank), share * target_maximum_health());
            note("俄洛伊W附近触手和强化普攻交互未完整计算");
        }
        return true;
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action != "W" || !is(Condition::illaoi_one_tentacle)) return;
        // The tentacle uses Q's rank, not that of the W being cast.
        const auto rank = run.rank("Q");
        if (!rank) return note("俄洛伊触手缺少Q等级");
        const auto damage = slam(*rank);
        if (!damage) return note("俄洛伊触手伤害资料");
        deal("俄洛伊触手一次猛击", physical_damage(*damage));
        assume("每次W假设附近一条触手命中");
    }

private:
    std::optional<double> slam(std::uint64_t rank) const {
        // Rank 0 has no amplifier to look up and uses 0, so a slam can be computed before Q is
        // learned. The test below asks whether the value is present, not whether it is zero.
        const auto base = by_level("Q", "slamBaseByLevel"), by_attack = value("Q", "slamTotalADRatio"),
                   by_power = value("Q", "slamAPRatio"), more = rank > 0 ? value("Q", "slamAmp", rank) : 0;
        if (!base || !by_attack || !by_power || !more) return {};
        return (1 + *more) * (*base + stats().attack_damage * *by_attack + stats().ability_power * *by_power);
    }
};

}

MechanicsPtr illaoi(ComboRun& run) { return std::make_unique<Illaoi>(run); }

}
