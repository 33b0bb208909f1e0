/*
 * Works from an assumed form and the current panel stats, adding a share of his own maximum health
 * to E and a wall multiplier to R. Untracked, spell bases pass through unchanged and attacks are
 * refused.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Gnar : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void begin() override {
        if (!is_tracked()) return;
        assume("假设大纳尔形态，使用当前面板属性");
        note("纳尔实际形态、怒气和变形属性未确认");
    }

    bool change_base(SpellCast& cast) override {
        if (!is_tracked()) return true;
        if (cast.action == "E") {
            const auto health = run.own().max_health, ratio = value("E", "selfMaxHealthRatio");
            if (health && *health > 0 && ratio) {
                // With 3000 health and a ratio of 0.06, E gains 180. If either is missing, E keeps
                // its base damage.
                cast.damage += *health * *ratio;
                assume("E按当前自身最大生命估算");
            } else {
                note("纳尔E缺少自身最大生命");
            }
        }
        if (cast.action == "R" && is(Condition::gnar_r_wall)) {
            cast.damage *= need("R", "wallMultiplier");
            assume("R假设目标撞墙");
        }
        return true;
    }

    bool can_attack() override { return is_tracked() || refuse("特殊普攻"); }

    void on_attack(BasicAttack& attack) override {
        // The attack's own damage is left alone; only the flag for its effects is cleared.
        attack.sets_off_effects = false;
        note("纳尔形态与装备和符文触发未完整计算");
    }
};

}

MechanicsPtr gnar(ComboRun& run) { return std::make_unique<Gnar>(run); }

}
