/*
 * Adds attack damage through R, a wall hit after E, and a true damage burst on every third counted
 * hit. Attacks and E share the count in hits_, which starts at zero.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Vayne : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action != "R") return true;
        const auto more = rank_value(*cast.spell, "selfAttackDamageBonus", cast.rank);
        // An unknown or negative bonus is refused before the attack damage changes.
        if (!more || *more < 0) return refuse("R攻击力加成");
        run.gain_attack_damage(*more);
        combat.adjust("R后攻击力", stats().attack_damage);
        return false;
    }

    void after_effects(SpellCast& cast) override {
        if (cast.action != "E" || !is(Condition::e_wall)) return;
        deal("薇恩E撞墙", cast, need("E", "wallBonusMultiplier", cast.rank));
        note("薇恩E撞墙位置及附伤时序未核验");
    }

    // Silver bolts count attacks and her E; every third bursts.
    void within_effects(bool is_attack) override {
        // For a spell, the label of the last action tells whether it was E, so this has to run
        // while the E is still last.
        if (!is_attack && combat.actions.back().label != "E") return;
        const std::uint64_t rank = learned("W");
        if (!rank) return note("薇恩W等级");
        const auto share = value("W", "silverBoltsMaxHealthRatio", rank),
                   least = value("W", "silverBoltsMinimum", rank);
        if (!share || !least || *share < 0 || *share > 1) return note("薇恩银弩公式");
        combat.assume_once("银弩按零层起手，同一目标连续命中间隔不超过3.5秒");
        combat.require_once("银弩按零层起手");
        // Hits count only once the rank and formula are known. Attack, E, attack bursts on the
        // last one, and the next burst is on the sixth hit.
        if (++hits_ % 3 != 0) return;
        const double health = target_maximum_health();
        if (!std::isfinite(health) || health <= 0) return note("银弩目标最大生命");
        // The minimum is a floor: with 50 and a share of 0.06, 500 health gives 50 instead of 30,
        // and 2000 gives 120.
        deal("薇恩银弩", true_damage(std::max(*least, *share * health)));
    }

private:
    int hits_ = 0;
};

}

MechanicsPtr vayne(ComboRun& run) { return std::make_unique<Vayne>(run); }

}
