/*
 * Adds to R a share of maximum mana that grows with earlier casts, and to basic attacks the magic
 * damage of W. Two pieces of state carry over between actions. begin() seeds the stacks for R, and
 * a W raises a flag that the next attack lowers.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Kassadin : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void begin() override { stacks_ = is(Condition::r_prior_stacks) ? most_stacks : 0; }

    bool set_up(SpellCast& cast) override {
        is_armed_ |= cast.action == "W";
        return cast.action != "W";
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action != "R") return true;
        const auto mana = maximum_mana(run.own());
        if (!mana) return refuse("卡萨丁最大法力未知，R伤害未计");
        // The stacks from before this cast count, so from none the first casts apply 0, 1, 2, 3
        // and 4, and later ones stay at 4.
        const double stack = need_formula("R", "perStackDamage", cast.rank) + *mana * need("R", "perStackMaxManaRatio");
        cast.damage += *mana * need("R", "baseMaxManaRatio") + stacks_ * stack;
        stacks_ = std::min(stacks_ + 1, most_stacks);
        note("卡萨丁R资源项按最大法力、既有层数及蓝量充足假设，未实测");
        return true;
    }

    void on_attack(BasicAttack& attack) override {
        const std::uint64_t rank = learned("W");
        if (!rank) return;
        // One attack uses up the flag. The active formula takes the place of the passive one and
        // isn't added to it.
        const bool is_active = std::exchange(is_armed_, false);
        const DamageParts blade =
            magic_damage(need_formula("W", is_active ? "onAttackDamage" : "passiveAttackDamage", rank));
        attack.extra = {is_active ? "卡萨丁W强化" : "卡萨丁W被动", blade, blade};
        note("卡萨丁W主动与被动的替换关系及回蓝未核验");
    }

    void finish() override {
        if (is_armed_) note("卡萨丁W未接普攻，主动伤害未计");
    }

private:
    static constexpr int most_stacks = 4;
    int stacks_ = 0;
    bool is_armed_ = false;
};

}

MechanicsPtr kassadin(ComboRun& run) { return std::make_unique<Kassadin>(run); }

}
