/*
 * Stores up to three charges from spells and spends one per attack as extra physical damage. The
 * first R raises attack damage for what follows, and the second grows with the health the target
 * has lost.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Riven : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action == "Q" && cast.number > 3) return refuse_repeat("锐雯Q超出三段，后续冷却未计");
        if (cast.action == "Q" || (cast.action == "R" && cast.number == 2)) allow_repeat(cast);
        return true;
    }

    bool set_up(SpellCast& cast) override {
        // Comes before the returns below, so E and both Rs bring a charge too. Four spells in a
        // row still leave three.
        charges_ = std::min(charges_ + 1, 3);
        if (cast.action != "R" || cast.number > 1) return cast.action != "E";
        const auto share = value("R", "selfAttackDamageAmp");
        if (!share || *share < 0 || *share > 1) return refuse("锐雯R攻击力增益");
        // The gain is a share of the attack damage before it: at 100 and a share of 0.2, it adds
        // 20.
        run.gain_attack_damage(*share * stats().attack_damage);
        combat.adjust("R后攻击力", stats().attack_damage);
        assume("R首段假设当前攻击力尚未包含R增益");
        return refuse("锐雯R持续、额外攻击力时序和控制未核验");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action != "R") return true;
        const double most = need_formula("R", "maxDamage", cast.rank), health = need("R", "missingHealthForMax");
        // Linear from the base up to the maximum, and capped there. From 100 to 300 with a health
        // of 0.75, a missing share of 0.375 is halfway and gives 200.
        cast.damage += (most - cast.damage) * std::min(combat.missing_health_share() / health, 1.0);
        note("锐雯R按75%已损生命线性插值，阈值和时序未核验");
        assume("R二段按模拟目标已损生命估算");
        return true;
    }

    void on_attack(BasicAttack& attack) override {
        if (charges_ == 0) return;
        --charges_;
        const DamageParts more = physical_damage(need_by_level("P", "totalADRatioByLevel") * stats().attack_damage);
        attack.extra = {"锐雯被动", more, more};
        assume("被动按连招内施放产生层数，未计此前层数");
    }

private:
    int charges_ = 0;
};

}

MechanicsPtr riven(ComboRun& run) { return std::make_unique<Riven>(run); }

}
