/*
 * Counts hits from spells and attacks, and records bonus magic damage when the count reaches its
 * trigger point. begin works that damage out once, hit does the counting for both after_effects
 * and after_attack, and attacks also try a W bonus against a weakened target. Flags raised on the
 * way become assumptions and notes in finish.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Ekko : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void begin() override {
        const auto base = by_level("P", "damageByLevel"), ratio = value("P", "abilityPowerRatio");
        if (base && ratio && *base >= 0 && *ratio >= 0) resonance_ = *base + *ratio * stats().ability_power;
    }

    void after_effects(SpellCast& cast) override {
        hit(cast.strengthens_attack());
        if (cast.action != "Q") return;
        const auto returning = formula("Q", "returnDamage", cast.rank);
        if (!returning || *returning < 0) return note("艾克Q回程伤害");
        deal("Q回程", magic_damage(*returning));
        // A Q counts twice, once above and once for its return, but the second hit is skipped when
        // the return has no usable formula.
        hit(false);
        note("艾克Q回程额外装备与符文触发");
    }

    void after_attack(BasicAttack&) override { hit(true); }

    void finish() override {
        if (hits_ > 0 && !resonance_) note("艾克被动伤害");
        if (has_resonated_) {
            assume("艾克被动按初始层数及冷却未知计上限，重复触发需目标4秒冷却结束");
            require("三环可触发时");
            note("艾克未计命中、被动层数和实际时序");
        }
        if (has_struck_the_weak_) {
            assume("艾克W需已学习且目标处于低生命，按目标最大生命估计已损生命上限");
            require("W随目标血量变化");
        }
        if (lacks_formula_) note("艾克W等级或低生命附伤公式");
    }

private:
    void hit(bool is_attack) {
        if (is_attack) strike_the_weak();
        ++hits_;
        // When tracked, this fires once at most: at hit 3, or at hit 1 with two prior stacks, as 1
        // + 2 divides by 3. Untracked, it fires at hits 1, 4 and 7 and goes into the upper figure
        // alone.
        const bool fires =
            is_tracked() ? !has_resonated_ && (hits_ + (is(Condition::prior_stacks) ? 2 : 0)) % 3 == 0 : hits_ % 3 == 1;
        if (!fires || !resonance_) return;
        const DamageParts damage = magic_damage(*resonance_);
        combat.record("艾克被动", is_tracked() ? damage : DamageParts(), damage);
        has_resonated_ = true;
    }

    // His W's passive, against whoever has little health left
    void strike_the_weak() {
        constexpr double weak_below = 0.3;
        const auto rank = run.rank("W");
        const auto ratio = rank && *rank > 0 ? value("W", "onHitMissingHealthRatio", *rank) : std::nullopt;
        // Rank 0 is a valid answer and raises no flag; an unknown rank, or a learned one without
        // its ratio, does.
        lacks_formula_ |= !rank || (*rank > 0 && !ratio);
        if (!ratio) return;
        if (!is_tracked()) {
            // Without tracked health, the whole maximum is taken as missing, for the upper figure
            // only.
            combat.record("艾克W被动", {}, magic_damage(*ratio * target_maximum_health()));
        } else if (combat.target_health() < weak_below * target_maximum_health()) {
            deal("艾克W被动", magic_damage(*ratio * (target_maximum_health() - combat.target_health())));
        } else {
            return;
        }
        has_struck_the_weak_ = true;
    }

    std::optional<double> resonance_;
    int hits_ = 0;
    bool has_resonated_ = false, has_struck_the_weak_ = false, lacks_formula_ = false;
};

}

MechanicsPtr ekko(ComboRun& run) { return std::make_unique<Ekko>(run); }

}
