/*
 * Splits Q into missiles and counts plasma stacks that raise the magic damage added to attacks. A
 * W adds two stacks and an attack adds one after its own bonus. The application that finds four
 * stacks already there bursts for a share of missing health and returns the count to zero.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class KaiSa : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void record(SpellCast& cast) override {
        if (cast.action != "Q") return ChampionMechanics::record(cast);
        int missiles = 1;
        if (is(Condition::isolated)) {
            const bool is_evolved = is(Condition::q_evolved);
            missiles = is_evolved ? 12 : 6;
            need_exactly("Q", is_evolved ? "evolvedMissiles" : "normalMissiles", missiles);
        }
        // The first missile counts in full and the others at the extra ratio: six missiles at 0.25
        // make 2.25 times the damage.
        deal_hits("卡莎Q第{}发", cast, missiles, 1, missiles > 1 ? need("Q", "extraHitRatio") : 1);
        note("卡莎Q弹道分配、进化和等离子伤害未核验");
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action != "W") return;
        note_plasma();
        // Two separate calls let a burst fall between them: from four stacks, the first bursts and
        // the second leaves one.
        add_plasma();
        add_plasma();
        assume("W按未进化的两层等离子估算");
    }

    void on_attack(BasicAttack&) override {
        if (!is_tracked()) return run.fail();
        note_plasma();
        const double power = stats().ability_power;
        const double stack = need_by_level("P", "perStackByLevel") + need("P", "perStackApRatio") * power;
        // The stacks from before this attack count, so from zero the first five attacks carry 0 to
        // 4 stacks, and the fifth then bursts.
        deal("卡莎等离子普攻附伤",
             magic_damage(need_by_level("P", "baseByLevel") + need("P", "apRatio") * power + stack * stacks_));
        add_plasma();
    }

private:
    void note_plasma() const {
        combat.assume_once("等离子按零层起手，相关命中需在4秒内");
        note("卡莎已有等离子、W进化及触发顺序未核验");
    }

    // The fifth application bursts.
    void add_plasma() {
        if (stacks_ < 4) {
            ++stacks_;
            return;
        }
        if (!is_tracked()) return run.fail();
        stacks_ = 0;
        const double share =
            need("P", "missingHealthRatio") + need("P", "missingHealthAPRatio") * stats().ability_power;
        // With 2000 maximum health, 1500 left and a share of 0.15, the burst is 75. On an attack,
        // this health is read after the bonus above has been dealt.
        const DamageParts burst = magic_damage(share * (target_maximum_health() - combat.target_health()));
        if (!combat.record("卡莎等离子引爆", burst, burst)) run.fail();
    }

    int stacks_ = 0;
};

}

MechanicsPtr kaisa(ComboRun& run) { return std::make_unique<KaiSa>(run); }

}
