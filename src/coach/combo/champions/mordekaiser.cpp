/*
 * Raises Q by level and against an isolated target, and gives tracked basic attacks extra magic
 * damage from ability power.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Mordekaiser : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        if (cast.action != "Q") return true;
        const double from = need("Q", "levelBonusFrom"), per_level = need("Q", "levelBonusPerLevel");
        // The starting level counts as one step: from 6, level 5 gives 0 steps, level 6 gives 1
        // and level 8 gives 3.
        cast.damage += std::max(static_cast<double>(level()) - from + 1, 0.0) * per_level;
        // Applied last, so it multiplies the level bonus too.
        if (is(Condition::isolated)) cast.damage *= need("Q", "isolatedMultiplier", cast.rank);
        note("莫德凯撒Q等级断点、单目标命中与光环时序未核验");
        return true;
    }

    void on_attack(BasicAttack& attack) override {
        if (!is_tracked()) return;
        const DamageParts more = magic_damage(need("P", "autoApRatio") * stats().ability_power);
        attack.extra = {"莫德凯撒普攻附伤", more, more};
        note("莫德凯撒被动光环、吸盾和攻击时序未核验");
    }
};

}

MechanicsPtr mordekaiser(ComboRun& run) { return std::make_unique<Mordekaiser>(run); }

}
