/*
 * Adds a share of the target's current health to the first tracked attack, and lets a Q lower
 * armor through shred_armor once it has been cast.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class JarvanIV : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void after_spell(SpellCast& cast) override {
        if (cast.action == "Q") shred_armor(cast, "皇子Q命中后降低目标护甲", "皇子Q减甲");
    }

    void on_attack(BasicAttack& attack) override {
        // The flag is set before the ratio is looked up, so a missing ratio is noted once and not
        // tried again.
        if (!is_tracked() || std::exchange(has_struck_, true)) return;
        const auto share = value("P", "currentHealthRatio");
        if (!share) return note("皇子被动伤害");
        const DamageParts damage = physical_damage(*share * combat.target_health());
        attack.extra = {"皇子被动", damage, damage};
        note("皇子被动最低伤害与后续冷却未核验");
    }

private:
    bool has_struck_ = false;
};

}

MechanicsPtr jarvaniv(ComboRun& run) { return std::make_unique<JarvanIV>(run); }

}
