#pragma once
#include <string>
#include <vector>
#include "coach/combo/champion_mechanics.hpp"

namespace tarnivel::coach {

// Plays a combo by the formulas of the champion's profile and the rules of ChampionMechanics.
class GenericSimulation {
public:
    explicit GenericSimulation(ComboRun& run) : run_(run), combat_(run.combat), mechanics_(champion_mechanics(run)) {}

    // False when the combo has no result: an action is unknown, or a value is missing that it can't do without.
    bool play();

private:
    bool act(std::string_view action);
    void attack();
    BasicAttack plain_attack() const;  // with its critical strikes
    void note_critical_strikes() const;

    void cast(std::string_view action);
    bool is_admitted(SpellCast& cast);
    bool has_damage(SpellCast& cast);
    bool add_own_stats(SpellCast& cast);
    bool add_target_health(SpellCast& cast);
    bool amplify_by_health(SpellCast& cast);
    void land(SpellCast& cast);
    void add_attack_damage(SpellCast& cast);
    bool leave_out(const SpellCast& cast, std::string_view what);
    std::string_view next_action() const;

    ComboRun& run_;
    ComboCombat& combat_;
    MechanicsPtr mechanics_;
    std::vector<std::string> casts_;  // their slots
    bool has_attacked_ = false;
    bool attack_is_taken_ = false;  // by a spell that holds it
};

}
