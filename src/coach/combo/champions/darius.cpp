/*
 * Follows the bleeding of Darius in two ways. While the combo runs, stacks_ counts hits up to five
 * and strengthens R; at the end the bleeding itself is reckoned from the recorded actions. A spell
 * adds its stack after its own damage, so R gains from earlier hits and not from itself.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Darius : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    // His R grows with the bleeding, not with the target's health.
    std::optional<double> health_factor(double) override { return 1; }

    void change_total(SpellCast& cast) override {
        // After Q and one attack there are 2 stacks; a bonus of 0.2 for each multiplies R by 1.4.
        const int stacks = is(Condition::prior_stacks) ? most_stacks : stacks_;
        if (cast.action != "R" || stacks == 0) return;
        const auto bonus = value("R", "perBleedStackBonus", cast.rank);
        if (!bonus) return note("R流血层数倍率");
        cast.damage *= *bonus * stacks + 1;
        // upper isn't scaled with the stacks, so it is raised where it would fall below the
        // expected damage.
        cast.upper = std::max(cast.upper, cast.damage);
        assume("R已算流血层数要求相关命中间隔不超5秒");
    }

    void after_spell(SpellCast& cast) override {
        // E is the one spell that adds no stack.
        if (cast.action != "E") bleed();
    }
    void on_attack(BasicAttack&) override { bleed(); }

    void finish() override {
        const auto bleeds = [](const CombatAction& action) { return one_of(action.label, {"普攻", "Q", "R", "W"}); };
        // Counts recorded damage by its label, so an action without an entry under one of these
        // adds no bleeding.
        const auto hits = static_cast<int>(std::ranges::count_if(combat.actions, bleeds));
        if (hits == 0) return;
        const auto base = by_level("P", "bleedBaseByLevel"), ratio = value("P", "bleedBonusADRatio");
        if (!base || !ratio || *base < 0 || *ratio < 0) return note("德莱厄斯流血伤害");
        const double stack = *base + *ratio * stats().bonus_attack_damage;

        int stack_times = 0;  // the most there can be: every hit's bleeding runs its whole time
        // Each hit bleeds with the stacks reached by then: seven hits give 1 + 2 + 3 + 4 + 5 + 5 +
        // 5 = 25 at most, while the expected value, from a start without stacks, is 5.
        for (int hit = 1; hit <= hits; ++hit) stack_times += std::min(hit, most_stacks);
        const int expected = is(Condition::prior_stacks) ? most_stacks : std::min(hits, most_stacks);
        combat.record("德莱厄斯流血", physical_damage(stack * expected), physical_damage(stack * stack_times));
        if (hits == 1) {
            assume("德莱厄斯按目标零层起手，单次流血完整持续5秒");
        } else {
            assume("德莱厄斯按目标零层起手，命中间隔不超5秒且末次流血持续5秒");
            note("德莱厄斯流血精确刷新时序及满层额外攻击力");
        }
        require("流血持续5秒");
    }

private:
    static constexpr int most_stacks = 5;
    void bleed() { stacks_ = std::min(stacks_ + 1, most_stacks); }

    int stacks_ = 0;
};

}

MechanicsPtr darius(ComboRun& run) { return std::make_unique<Darius>(run); }

}
