/*
 * Spreads W over the attacks around it: one bonus for the attack right after the cast, another for
 * the attacks after that, and a bleed dealt once in finish. set_up arms the W and keeps it from
 * being computed as a spell, on_attack picks the bonus, and after_attack moves on to the lasting
 * one.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Fizz : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        is_armed_ |= cast.action == "W";
        return cast.action != "W";
    }

    void change_total(SpellCast& cast) override {
        if (cast.action != "R" || !is(Condition::max_distance)) return;
        cast.damage *= need("R", "maxDistanceMultiplier", cast.rank);
        // Overwriting the upper figure keeps it level with the scaled damage.
        cast.upper = cast.damage;
    }

    void change_parts(SpellCast& cast) override {
        if (cast.action != "Q") return;
        const DamageParts magic = magic_damage(need_formula("Q", "magicDamage", cast.rank));
        cast.expected += magic;
        cast.most += magic;
        note("菲兹Q的命中特效及流血刷新未计");
    }

    void on_attack(BasicAttack& attack) override {
        const std::uint64_t rank = learned("W");
        if (!rank) return;
        // Each attack replaces this value and adds nothing to it, so many attacks still end in one
        // bleed. A learned W is enough; it need not have been cast.
        bleeding_ = formula("W", "bleedDamage", rank);
        note("菲兹W流血刷新、Q命中特效及持续时间未核验");
        if (!is_armed_ && !goes_on_) return;
        const DamageParts more =
            magic_damage(need_formula("W", is_armed_ ? "onAttackDamage" : "ongoingAttackDamage", rank));
        attack.extra = {is_armed_ ? "菲兹W强化" : "菲兹W持续附伤", more, more};
    }

    // The exchange stands left of the && so that the W is disarmed even when the target has died.
    void after_attack(BasicAttack&) override { goes_on_ |= std::exchange(is_armed_, false) && combat.target_lives(); }

    void finish() override {
        if (bleeding_) deal("菲兹W流血", magic_damage(*bleeding_));
        if (is_armed_) note("菲兹W未接普攻，强化伤害未计");
    }

private:
    bool is_armed_ = false, goes_on_ = false;  // his W, for one attack and for those after it
    std::optional<double> bleeding_;
};

}

MechanicsPtr fizz(ComboRun& run) { return std::make_unique<Fizz>(run); }

}
