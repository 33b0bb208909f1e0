/*
 * Lets an E repeat only when the E before it was itself preceded by a fresh Q, and adds magic
 * damage to attacks at a fixed interval. Q, E, E passes, while E, Q, E has its second E refused,
 * because the right to repeat is granted only when an E uses up the flag that a Q left.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Diana : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "E" || cast.number == 1) return true;
        if (!std::exchange(may_rush_again_, false)) return refuse_repeat("皎月第二次E需要Q命中重置或等待冷却");
        allow_repeat(cast);
        return true;
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action == "Q") has_moonlight_ = true;
        if (cast.action == "E") may_rush_again_ = std::exchange(has_moonlight_, false);
    }

    void on_attack(BasicAttack& attack) override {
        note("皎月被动此前普攻层数、触发时序和攻速未核验");
        const std::uint64_t every = spell("P")["attackCount"].as_u64().value_or(0);
        // With a count of 3, attacks 3, 6 and 9 cleave. A missing or zero count leaves before the
        // modulo could divide by it.
        if (every == 0 || ++attacks_ % every != 0) return;
        const DamageParts cleave =
            magic_damage(need_by_level("P", "baseByLevel") + need("P", "apRatio") * stats().ability_power);
        attack.extra = {"皎月被动", cleave, cleave};
    }

private:
    bool has_moonlight_ = false;  // on the target
    bool may_rush_again_ = false;
    std::uint64_t attacks_ = 0;
};

}

MechanicsPtr diana(ComboRun& run) { return std::make_unique<Diana>(run); }

}
