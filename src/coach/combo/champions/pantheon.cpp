/*
 * Gathers will from spells and attacks, and a spell other than R that finds at least five spends
 * it all. set_up() decides this for each cast and keeps the answer in is_strong_, which Q reads
 * for its bonus. A strong W arms the next basic attack through strikes_ instead. R also throws a
 * spear at the rank of Q.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Pantheon : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        // Attacks and spells gather his will, and the spell after the fifth has it all.
        is_strong_ = will_ >= full_will && cast.action != "R";
        // An R cast at five takes will to 6, so the test above needs >= and not ==.
        will_ = is_strong_ ? 0 : will_ + 1;
        if (cast.action == "W" && !is_strong_) note("潘森起手被动层数未知，强化W未计");
        // A weak W also clears the flag, so strikes still waiting from a strong one are lost.
        if (cast.action == "W") strikes_ = is_strong_;
        return true;
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action == "Q") return throw_spear(cast);
        if (cast.action == "W") {
            // Tests whether the value is there; a known bonus health of 0 goes through.
            if (!run.self.bonus_health) return refuse("潘森W缺少自身额外生命，伤害未计");
            const double share = *run.self.bonus_health * need("W", "bonusHealthRatio") +
                                 need("W", "targetMaxHealthRatio", cast.rank) +
                                 need("W", "apRatio") * stats().ability_power;
            cast.damage += share * target_maximum_health();
        }
        if (cast.action == "R" && is(Condition::r_edge)) cast.damage *= need("R", "edgeMultiplier");
        return true;
    }

    void record(SpellCast& cast) override {
        if (cast.action == "R") {
            const std::uint64_t rank = learned("Q");
            // Skips the formula when Q has no rank, and the note below tells that case from a
            // formula without a result.
            const auto spear = rank ? formula("Q", "spearDamage", rank) : std::nullopt;
            if (spear)
                deal("潘森R长矛", physical_damage(*spear));
            else
                note(rank ? "潘森R长矛伤害公式" : "潘森R长矛需要Q等级");
            note("潘森R长矛、落点和普攻穿甲被动时序未核验");
        }
        // Comes last, so the spear is dealt before the R itself.
        ChampionMechanics::record(cast);
    }

    void on_attack(BasicAttack&) override {
        will_ = std::min(will_ + 1, full_will);
        if (!std::exchange(strikes_, false)) return;
        // strikes_ is already spent here, so with a critical chance the strong W leaves a note and
        // no damage.
        if (run.crits.chance() != 0) return note("潘森强化W三连暴击交互未计");
        deal("潘森强化W三连附伤",
             physical_damage(need_by_level("W", "strikesExtraRatioByLevel") * stats().attack_damage));
        assume("潘森W满层强化后接普攻，按无暴击三连计算");
        note("潘森强化W三连命中特效和触发时序未完整计算");
    }

private:
    bool throw_spear(SpellCast& cast) {
        if (!is_tracked()) {
            run.fail();
            return false;
        }
        // Strictly below: with a threshold of 0.2 and 2000 maximum health, 399 health takes the
        // execute formula and 400 doesn't. The strong bonus is added in both cases.
        if (combat.target_health() < need("Q", "executeThreshold") * target_maximum_health())
            cast.damage = need_formula("Q", "executeDamage", cast.rank);
        if (is_strong_)
            cast.damage += need_by_level("Q", "empoweredBaseByLevel") +
                           need("Q", "empoweredBonusADRatio") * stats().bonus_attack_damage;
        note("潘森Q斩杀阈值、普通层数与命中时序未核验");
        return true;
    }

    static constexpr int full_will = 5;
    int will_ = 0;
    bool is_strong_ = false;  // the spell that is being cast
    bool strikes_ = false;    // the next attack, three times
};

}

MechanicsPtr pantheon(ComboRun& run) { return std::make_unique<Pantheon>(run); }

}
