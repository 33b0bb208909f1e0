/*
 * Switches between two kinds of attack with Q and records extra physical damage while rockets are
 * on. The Q itself is refused as a spell; only the mode it leaves behind matters to on_attack.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Jinx : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action == "Q") allow_repeat(cast);
        return true;
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "Q") return true;
        // With parity a Q turns rockets on without toggling, and on_attack turns them off after
        // one attack.
        fires_rockets_ = combat.has_parity() || !fires_rockets_;
        assume("假设机枪起手，Q切换火箭");
        return refuse("金克丝当前武器和火箭切换时序未知");
    }

    void on_attack(BasicAttack& attack) override {
        if (!fires_rockets_) return;
        // At a ratio of 0.1, an attack with 200 expected physical damage adds 20.
        const DamageParts more = physical_damage(need("Q", "rocketBonusRatio") * attack.expected.physical);
        if (!combat.record("金克丝火箭附伤", more, more)) return run.fail();
        if (combat.has_parity()) fires_rockets_ = false;
    }

private:
    bool fires_rockets_ = false;
};

}

MechanicsPtr jinx(ComboRun& run) { return std::make_unique<Jinx>(run); }

}
