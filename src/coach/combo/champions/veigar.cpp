/*
 * Gives a damage factor that grows with the target's missing health, and notes at the start when
 * Q, W and R make up two or more casts.
 */
#include <algorithm>
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Veigar : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void begin() override {
        const ComboFight& fight = run.fight;
        if (fight.count("Q") + fight.count("R") + fight.count("W") >= 2) note("维迦连招内被动新增法强");
    }

    std::optional<double> health_factor(double) override {
        // Runs from 1 to 2: a missing share of 0.4 gives 1.6, and two thirds or more give 2.
        return 1 + std::clamp(combat.missing_health_share() * 1.5, 0.0, 1.0);
    }
};

}

MechanicsPtr veigar(ComboRun& run) { return std::make_unique<Veigar>(run); }

}
