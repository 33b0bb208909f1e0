/*
 * Stores the ranks of W and E until basic attacks cash them in. The next attack sets off one wolf
 * bite, and the attack that completes E's count deals the other. A rank still waiting in finish()
 * gets a note instead of damage.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Kindred : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action == "W") wolf_rank_ = cast.rank;
        if (cast.action == "E") {
            dread_rank_ = cast.rank;
            // A new E starts the count afresh; earlier attacks don't help it.
            attacks_ = 0;
        }
        return cast.action == "Q";
    }

    void on_attack(BasicAttack&) override {
        // Both bites read the target's health, so an untracked run fails here, but only if one is
        // waiting.
        if (!is_tracked() && (wolf_rank_ || dread_rank_)) return run.fail();
        const double health = combat.target_health();
        if (const std::uint64_t rank = std::exchange(wolf_rank_, 0)) {
            deal("千珏W狼灵一次",
                 magic_damage(need_formula("W", "biteDamage", rank) + need("W", "currentHealthRatio") * health));
            note("千珏狼灵次数、印记层数与攻击时序未核验");
        }
        if (!dread_rank_ || ++attacks_ < need("E", "attacksToProc")) return;
        // Asks for the health anew, because the wolf may have bitten since it was read above.
        const double missing = std::max(target_maximum_health() - combat.target_health(), 0.0);
        deal("千珏E三次普攻", physical_damage(need_formula("E", "biteDamage", std::exchange(dread_rank_, 0)) +
                                              need("E", "missingHealthRatio") * missing));
        note("千珏E印记层数、暴击增伤、触发时序及特效未核验");
    }

    void finish() override {
        if (wolf_rank_) note("千珏W没有后续普攻，狼灵未计");
        if (dread_rank_) note("千珏E未满三次普攻，附伤未计");
    }

private:
    std::uint64_t wolf_rank_ = 0, dread_rank_ = 0;  // of a W and an E that wait for attacks
    int attacks_ = 0;
};

}

MechanicsPtr kindred(ComboRun& run) { return std::make_unique<Kindred>(run); }

}
