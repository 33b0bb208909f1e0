/*
 * Adds Aatrox's rules to the ordinary reckoning: Q casts that grow with their number, an R that
 * raises attack damage, a W that may hit again and a passive on the first basic attack. R changes
 * the stats that later actions read, so its place in the combo matters. The second W hit comes
 * after items and runes have answered the first, and then sets them off once more.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Aatrox : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        // Casts 1 to 3 go without waiting for the cooldown; from the fourth on, Q is an ordinary
        // repeat.
        cast.repeats_freely = cast.action == "Q" && cast.number <= 3;
        return true;
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "R") return true;
        // The share must lie between 0 and 1 and is taken of the attack damage as it stands: 0.2
        // of 150 adds 30.
        const auto share = rank_value(*cast.spell, "selfAttackDamageAmp", cast.rank);
        if (!share || *share < 0 || *share > 1) return refuse("R攻击力增幅");
        run.gain_attack_damage(*share * stats().attack_damage);
        combat.adjust("R后攻击力", stats().attack_damage);
        return false;
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action != "Q") return true;
        // With a step of 0.25 and a sweet spot of 1.6, the third cast is multiplied by 1.6 * (0.25
        // * 2 + 1) = 2.4. If a value is missing, the base stays as it was and a note is left.
        const auto step = value("Q", "recastStep"), sweet_spot = value("Q", "sweetSpotMultiplier");
        if (!step || !sweet_spot || *sweet_spot < 1)
            note("Q剑锋或连段倍率");
        else
            cast.damage *= *sweet_spot * (*step * static_cast<double>(cast.number - 1) + 1);
        return true;
    }

    bool is_complete(const SpellCast& cast) const override { return pulls_back(cast); }

    void after_effects(SpellCast& cast) override {
        if (!pulls_back(cast)) return;
        deal("W牵引", cast);
        assume("W目标未逃离，牵引二段命中");
        require("W牵引命中");
        set_off_effects();
    }

    void on_attack(BasicAttack& attack) override {
        // The flag is set before the values are checked, so a failed first attack uses up the
        // passive too.
        if (std::exchange(has_struck_, true)) return note("亚托克斯被动后续触发");
        const auto share = by_level("P", "targetMaxHealthRatioByLevel");
        if (!share || *share < 0) return note("亚托克斯被动伤害");
        const DamageParts damage = physical_damage(*share * target_maximum_health());
        attack.extra = {"亚托克斯被动", damage, damage};
        assume("被动按首个普攻时就绪，后续触发未计");
        // Counts over the whole combo, wherever Q and R stand in it, but not if they are
        // unlearned.
        const bool has_q = run.fight.count("Q") > 0 && learned("Q") > 0;
        const bool has_r = run.fight.count("R") > 0 && learned("R") > 0;
        combat.require_first(has_q && has_r ? "R增攻、Q剑锋、被动就绪"
                             : has_q        ? "Q剑锋、被动就绪"
                             : has_r        ? "R增攻、被动就绪"
                                            : "被动就绪");
    }

private:
    // Nobody runs from the end of a combo, or from what holds him anyway.
    bool pulls_back(const SpellCast& cast) const {
        // Without the condition, W must come last and follow nothing but AA, Q and R: "Q AA W"
        // pulls back, "E W" doesn't. A lone W does, since all_of is true for an empty range.
        if (cast.action != "W" || cast["followupSameDamage"] != Json(true)) return false;
        const auto earlier = run.fight.actions.first(static_cast<std::size_t>(combat.position));
        const bool is_last = combat.position + 1 == run.fight.actions.size();
        const auto keeps_close = [](const std::string& action) { return one_of(action, {"AA", "Q", "R"}); };
        return is(Condition::w_pull) || (is_last && std::ranges::all_of(earlier, keeps_close));
    }

    bool has_struck_ = false;
};

}

MechanicsPtr aatrox(ComboRun& run) { return std::make_unique<Aatrox>(run); }

}
