#pragma once
#include <optional>
#include <string_view>
#include "coach/combo/attacker.hpp"
#include "coach/combo/scenario.hpp"

namespace tarnivel::coach {

// Factors of an attack's damage: what to expect, and when it is a critical strike
struct CritFactors {
    double expected = 1;
    double upper = 1;
};

class CriticalStrikes {
public:
    CriticalStrikes(const OwnState& own, const CarriedItems& items, std::string_view champion);

    std::optional<double> chance() const { return chance_; }
    std::optional<CritFactors> plain() const;        // for a champion without rules of its own
    std::optional<CritFactors> of_champion() const;  // nothing when our data doesn't decide it
    // Of one attack in a scenario
    std::optional<double> factor(const ComboScenario& scenario, bool target_has_randuins_omen) const;
    // 1 for no chance at all, and in between for spells that strike harder by the chance alone
    std::optional<double> scaled_by_chance(double amplification) const;

private:
    std::optional<double> chance_;
    std::string_view champion_;
    bool items_are_known_ = false;
    bool has_infinity_edge_ = false;
    bool has_strange_item_ = false;  // with critical strikes of a kind that isn't reckoned
};

double randuin_crit_reduction(const CritFactors& factors, bool target_has_randuins_omen);

// Yasuo and Yone have twice the chance, and attack damage for what is beyond one.
struct DoubledCrit {
    double chance = 0;
    double attack_damage = 0;
};
std::optional<DoubledCrit> double_crit_conversion(double chance);
// Jhin's attack damage, which grows with his level, chance and attack speed
std::optional<double> jhin_attack_damage(double attack_damage, std::uint64_t level, double chance,
                                         double bonus_attack_speed);

}
