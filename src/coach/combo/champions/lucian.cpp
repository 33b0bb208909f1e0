/*
 * Gives the basic attack after a spell a second shot, and deals a tracked R as 22 single hits. One
 * flag links spells and attacks. As it holds no count, two spells in a row still earn one extra
 * shot.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Lucian : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        // E raises the flag here, where it also returns false; other spells do so in
        // after_effects(), or in replace() for a tracked R.
        if (cast.action == "E") has_cast_ = true;
        return cast.action != "E";
    }

    bool replace(SpellCast& cast) override {
        constexpr int shots = 22;
        if (cast.action != "R" || !is_tracked()) return false;
        const DamageParts damage = physical_damage(need_formula("R", "damage", cast.rank));
        for (int shot = 1; shot <= shots; ++shot) {
            deal(fmt::format("卢锡安R第{}发", shot), damage);
            // Only the first shot sets off effects, not all 22.
            if (shot == 1) set_off_effects();
        }
        assume("R按基础22发持续命中计算");
        require("R需持续命中");
        note("卢锡安被动暴击与触发、大招额外弹数和时序未核验");
        has_cast_ = true;
        return true;
    }

    void after_effects(SpellCast&) override { has_cast_ = true; }

    void after_attack(BasicAttack&) override {
        if (!std::exchange(has_cast_, false)) return;
        if (!is_tracked()) return run.fail();
        deal("卢锡安被动第二发", physical_damage(need_by_level("P", "totalADRatioByLevel") * stats().attack_damage));
        run.kit.after_action(combat, {.attack = true, .keystone_hits = 1});
        assume("技能后3.5秒内接普攻，两发均命中");
        note("卢锡安被动暴击与触发、大招额外弹数和时序未核验");
    }

private:
    bool has_cast_ = false;
};

}

MechanicsPtr lucian(ComboRun& run) { return std::make_unique<Lucian>(run); }

}
