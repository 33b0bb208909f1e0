/*
 * Adds physical damage to the next attack after a Q or E. after_spell sets the mark, on_attack
 * spends it, and finish notes a mark that no attack used.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Quinn : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    // A flag and not a count: after Q, E, attack, attack, just the first attack has the bonus.
    void after_spell(SpellCast& cast) override { has_marked_ |= cast.is({"Q", "E"}); }

    void on_attack(BasicAttack& attack) override {
        if (!std::exchange(has_marked_, false)) return;
        const DamageParts more = physical_damage(need_by_level("P", "baseByLevel") +
                                                 need_by_level("P", "totalADRatioByLevel") * stats().attack_damage);
        attack.extra = {"奎因易损标记", more, more};
        note("奎因既有标记、持续时序和额外标记未核验");
    }

    void finish() override {
        if (has_marked_) note("奎因标记未接普攻，附伤未计");
    }

private:
    bool has_marked_ = false;
};

}

MechanicsPtr quinn(ComboRun& run) { return std::make_unique<Quinn>(run); }

}
