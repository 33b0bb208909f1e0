#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

// His Q takes a part of the health that his attacks have left.
class DrMundo : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void on_attack(BasicAttack& attack) override {
        const Weakening& now = combat.weakening;
        if (const auto dealt = combat.mitigated(attack.expected, now.armor, now.magic_resist, 0))
            dealt_ += dealt->total();
    }
    double known_damage() const override { return dealt_; }

private:
    double dealt_ = 0;
};

}

MechanicsPtr drmundo(ComboRun& run) { return std::make_unique<DrMundo>(run); }

}
