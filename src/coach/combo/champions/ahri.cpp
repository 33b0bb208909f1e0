/*
 * Allows Ahri's R recasts up to their limit, and adds the later hits of Q and W after the first
 * has set off items and runes. Those later hits are plain damage and set off nothing more.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Ahri : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "R") return true;
        // A missing limit counts as 1, so a second cast is refused.
        if (cast.number > cast["recastLimit"].as_u64().value_or(1)) return refuse("阿狸R额外刷新次数");
        cast.repeats_freely = true;
        return true;
    }

    void after_effects(SpellCast& cast) override {
        if (cast.action == "Q") {
            if (cast["returnSameDamageAsTrue"] != Json(true)) return note("阿狸Q后续伤害");
            // The way back takes the magic part of the first hit and deals the same amount as true
            // damage.
            combat.record("Q回程", true_damage(cast.expected.magic), true_damage(cast.most.magic));
            note("阿狸Q回程的额外装备与符文触发");
        } else if (cast.action == "W") {
            // A ratio of 0.3 on a first hit of 100 adds 30 twice.
            const auto ratio = rank_value(*cast.spell, "subsequentFoxFireRatio", cast.rank);
            if (!ratio || *ratio < 0 || *ratio > 1) return note("阿狸W后续伤害");
            deal("W第2团", cast, *ratio);
            deal("W第3团", cast, *ratio);
            note("阿狸W后续狐火的额外装备与符文触发");
        }
    }
};

}

MechanicsPtr ahri(ComboRun& run) { return std::make_unique<Ahri>(run); }

}
