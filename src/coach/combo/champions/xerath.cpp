/*
 * Checks each R against the number of shots at its rank, and makes each shot stronger by the ones
 * before it. admit turns away a first R that only opens the spell.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Xerath : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    // Combos that we wrote begin with the cast that only opens his R.
    bool admit(SpellCast& cast) override {
        if (cast.action != "R") return true;
        const std::uint64_t rank = learned("R");
        const auto shots = rank ? value("R", "maxShots", rank) : std::nullopt;
        const bool is_opened = combat.has_parity() || !run.fight.is_players_own;
        // An opening cast takes up a number of its own: with 4 shots, five Rs pass if the first
        // one opens, otherwise four. An R that isn't learned is refused.
        if (!shots || static_cast<double>(cast.number) > *shots + (is_opened ? 1 : 0))
            return refuse("泽拉斯R超出当前等级炮数上限或等级未知");
        if (is_opened && cast.number == 1) {
            assume("参考顺序首次R为开启，之后每次R为一发炮击");
            return false;
        }
        allow_repeat(cast);
        return true;
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action == "W" && is_tracked()) {
            if (is(Condition::sweet_spot)) cast.damage *= need("W", "centerMultiplier", cast.rank);
            note("泽拉斯W落点时序未核验");
        } else if (cast.action == "R") {
            // The count goes up after it is read, so the first shot adds nothing, the second one
            // ramp and the third two.
            cast.damage += hits_++ * need_formula("R", "perChampionHitRamp", cast.rank);
            note("泽拉斯R此前命中、炮数与连续命中时序未核验");
        }
        return true;
    }

private:
    int hits_ = 0;  // of his R
};

}

MechanicsPtr xerath(ComboRun& run) { return std::make_unique<Xerath>(run); }

}
