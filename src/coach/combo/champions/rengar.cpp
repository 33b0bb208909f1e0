/*
 * Holds back the damage of Q and R until an attack comes. set_up stores the Q's rank and the R's
 * damage, change_attack and on_attack spend them, and finish notes what is left.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Rengar : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action == "Q") {
            // A second Q overwrites the stored rank, so the bonus of the first is lost and has to
            // be noted before that.
            if (savagery_rank_) note("雷恩加尔前次Q未触发，强化普攻未计");
            savagery_rank_ = cast.rank;
        } else if (cast.action == "R") {
            leap_ = need_formula("R", "damage", cast.rank);
        }
        return !cast.is({"Q", "R"});
    }

    void change_attack(BasicAttack& attack) override {
        if (!savagery_rank_) return;
        // Zeroing the rank while reading it keeps the bonus to one attack. After both Q and R,
        // that attack carries the Q's part in its own damage and the R's as a separate hit.
        const DamageParts more = physical_damage(need_formula("Q", "damage", std::exchange(savagery_rank_, 0)));
        attack.expected += more;
        attack.upper += more;
        attack.label = "雷恩加尔Q强化普攻";
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
    }

    void on_attack(BasicAttack&) override {
        if (leap_) deal("雷恩加尔R扑击", physical_damage(*std::exchange(leap_, {})));
    }

    void finish() override {
        if (savagery_rank_) note("雷恩加尔Q未接普攻，强化伤害未计");
        if (leap_) note("雷恩加尔R未接扑击，附伤未计");
    }

private:
    std::uint64_t savagery_rank_ = 0;  // of a Q that waits for its attack
    std::optional<double> leap_;
};

}

MechanicsPtr rengar(ComboRun& run) { return std::make_unique<Rengar>(run); }

}
