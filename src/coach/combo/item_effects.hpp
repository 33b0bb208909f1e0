#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/combo/combo_combat.hpp"

namespace tarnivel::coach {

// What a mark that gathers damage takes of what happens meanwhile, after resistances
struct MarkedDamage {
    DamageParts expected, upper;
    DamageParts keystones;  // before resistances
};

// What an action of a combo was, for all that it sets off
struct ActionKind {
    bool attack = false;
    bool ability = false;
    bool hit = true;
    int keystone_hits = 0;
};

// What the attacker's items add to its attacks and abilities in one combo.
class ItemEffects {
public:
    ItemEffects(const OwnState& own, const CarriedItems& items, std::string_view champion, const AttackerStats& stats);

    void prime_spellblade() { spellblade_is_primed_ = true; }  // by every ability that is cast
    void prime_titanic_hydra();                                // by the use of that item
    void set_stats(const AttackerStats& stats) { stats_ = stats; }
    Reach reach() const { return reach_; }

    void apply(ComboCombat& combat, const ActionKind& action, MarkedDamage* marked);
    void add_notes(ComboCombat& combat) const;  // once, at the combo's end

private:
    struct Recorder;
    void strike_with_titanic_hydra(Recorder& record);
    void strike_with_spellblade(Recorder& record);
    void discharge(Recorder& record);
    void strike_from_the_dark(Recorder& record);
    void strike_with_ruined_king(Recorder& record);
    void strike_with_kraken_slayer(Recorder& record);
    void strike_with_eclipse(Recorder& record);
    bool has(std::uint64_t id) const { return items_.has(id); }
    bool has_stormrazor() const;
    double by_reach(double melee, double ranged) const { return reach_ == Reach::ranged ? ranged : melee; }

    CarriedItems items_;
    AttackerStats stats_;
    Reach reach_;
    std::optional<double> crit_chance_, lethality_, maximum_health_;

    bool spellblade_is_primed_ = false, spellblade_struck_ = false;
    std::uint64_t spellblade_position_ = 0;
    bool crit_chance_was_missed_ = false, had_several_spellblades_ = false;
    bool titanic_is_primed_ = false, titanic_was_used_ = false, titanic_was_primed_twice_ = false,
         titanic_cleaved_ = false;
    int attacks_ = 0;  // of three, for Kraken Slayer
    bool kraken_struck_ = false, has_discharged_ = false, rageblade_struck_ = false, alternator_struck_ = false,
         ludens_struck_ = false, eclipse_struck_ = false, ruined_king_struck_ = false;
    int eclipse_hits_ = 0;
    int glaive_checks_ = 0;
};

// Once, when a combo begins
void apply_giant_slayer(ComboCombat& combat, const CarriedItems& items, bool has_ignite);
void apply_voltaic_lethality(ComboCombat& combat, const CarriedItems& items, Reach reach);
void apply_sustained_amplifiers(ComboCombat& combat, const CarriedItems& items, bool has_ignite);
std::vector<std::string> sustained_amplifiers(const CarriedItems& items);  // those carried, as answers name them

// The target's boots, which take a part of what a basic attack deals
DamageParts after_steelcaps(ComboCombat& combat, const DamageParts& attack, DamageParts damage);
void note_steelcaps_left_out(ComboCombat& combat);

}
