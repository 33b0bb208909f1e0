/*
 * Opens a spirit window with the first E and ends it with the second, gives Q its critical strike
 * part, and splits attacks into physical and magic. The window lives in combat.spirit_return,
 * where admit sees whether there is one to end.
 */
#include "coach/combo/champions/champions.hpp"
#include "coach/combo/late_effects.hpp"

namespace tarnivel::coach {

namespace {

class Yone : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action == "E" && cast.number == 2 && combat.spirit_return) allow_repeat(cast);
        return true;
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "E") return true;
        if (cast.number == 2) {
            return_early(combat);
            return false;
        }
        // Counts the whole combo, so with three Es even the first one is refused.
        if (run.fight.count("E") > 2) return refuse("永恩E提前回身时机");
        const auto ratio = value("E", "returnDamageRatio", cast.rank);
        if (!ratio || *ratio < 0 || *ratio > 1) return refuse("永恩E回身比例");
        // Starts at the number of actions so far, which leaves those before the E out of the
        // window.
        combat.spirit_return = {.first = combat.actions.size(), .ratio = *ratio};
        return false;
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action == "Q") add_critical_strike(cast);
        return true;
    }

    // Every second attack turns half of its damage into magic. Which of them it is can't be read, so all do.
    void change_attack(BasicAttack& attack) override {
        note("永恩普攻被动状态");
        assume("永恩普攻物理与魔法转换按被动状态未知给范围");
        // Moves half across and keeps the sum: 100 physical becomes 50 and 50.
        for (DamageParts* parts : {&attack.expected, &attack.upper}) parts->magic = parts->physical /= 2;
    }
};

}

MechanicsPtr yone(ComboRun& run) { return std::make_unique<Yone>(run); }

}
