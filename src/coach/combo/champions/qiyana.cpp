/*
 * Lets a W arm one more Q and adds magic damage by the W's rank to the attacks after it, while the
 * first spell or attack also sets off a one-time physical hit. set_up stores the rank and the
 * permission that admit later spends, so the W has to come before the repeated Q.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Qiyana : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "Q" || cast.number == 1) return true;
        // The exchange spends the permission: in Q W Q Q the second Q passes and the third is
        // refused.
        if (!std::exchange(may_slash_again_, false)) return refuse_repeat("奇亚娜再次Q需要W刷新或等待冷却");
        allow_repeat(cast);
        return true;
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action == "Q") note("奇亚娜岩元素低血量额外伤害未计");
        if (cast.action == "R") note("奇亚娜R触碰地形、范围与爆炸时序未核验");
        if (cast.action != "W") return true;
        element_rank_ = cast.rank;
        may_slash_again_ = true;
        return refuse("奇亚娜元素类型、W重置及被动刷新未完整核验");
    }

    void after_spell(SpellCast&) override { strike_once(); }

    void on_attack(BasicAttack& attack) override {
        strike_once();
        // Rank 0 means no W came before. The rank is never cleared, so later attacks keep the
        // bonus.
        if (!element_rank_) return;
        const auto more = formula("W", "onHitDamage", element_rank_);
        if (!more) return;
        attack.extra = {"奇亚娜W持元素附伤", magic_damage(*more), magic_damage(*more)};
        note("奇亚娜持有元素时的强化普攻及命中特效时序未核验");
    }

private:
    void strike_once() {
        // after_spell and on_attack share this flag, so whichever runs first deals the hit.
        if (std::exchange(has_struck_, true)) return;
        deal("奇亚娜被动", physical_damage(need_by_level("P", "baseByLevel") +
                                           need("P", "bonusADRatio") * stats().bonus_attack_damage +
                                           need("P", "apRatio") * stats().ability_power));
        note("奇亚娜被动就绪、刷新及触发时序未核验");
    }

    bool has_struck_ = false;
    bool may_slash_again_ = false;
    std::uint64_t element_rank_ = 0;
};

}

MechanicsPtr qiyana(ComboRun& run) { return std::make_unique<Qiyana>(run); }

}
