/*
 * Works out how much harder attacks hit through critical strikes, from the chance, the items and
 * the champion. plain() gives the general factors, of_champion() withholds them where they don't
 * fit, and factor() settles on one number for a scenario. The functions return nothing when an
 * input they need is unknown or out of range.
 */
#include "coach/combo/critical_strikes.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr double crit_damage = 2, infinity_edge_crit_damage = 2.3;
constexpr double wind_brothers_share = 0.95;
constexpr double randuins_share = 0.7;
constexpr std::uint64_t infinity_edge = 3031, fiendhunter_bolts = 2512, sundered_sky = 6610;

bool is_wind_brother(std::string_view champion) { return one_of(champion, {"yasuo", "yone"}); }

}

CriticalStrikes::CriticalStrikes(const OwnState& own, const CarriedItems& items, std::string_view champion)
    : chance_(own.crit_chance),
      champion_(champion),
      items_are_known_(items.are_known()),
      has_infinity_edge_(items.has(infinity_edge)),
      has_strange_item_(items.has(fiendhunter_bolts) || items.has(sundered_sky)) {}

// With a chance of 0.4 and Infinity Edge, expected is 1 and upper 2.3; only a sure critical strike
// raises expected. At no chance the items don't matter, so they may be unknown.
std::optional<CritFactors> CriticalStrikes::plain() const {
    if (!chance_ || *chance_ < 0 || *chance_ > 1) return {};
    if (*chance_ == 0) return CritFactors();
    if (!items_are_known_) return {};
    const double damage = has_infinity_edge_ ? infinity_edge_crit_damage : crit_damage;
    return CritFactors{*chance_ >= 1 ? damage : 1, damage};
}

// The champions named here get nothing only while they have a chance; at 0 they are like the
// others.
std::optional<CritFactors> CriticalStrikes::of_champion() const {
    if (!items_are_known_ || has_strange_item_ || !chance_) return {};
    if (*chance_ > 0 && (is_wind_brother(champion_) || one_of(champion_, {"senna", "ashe", "jhin"}))) return {};
    return plain();
}

std::optional<double> CriticalStrikes::factor(const ComboScenario& scenario, bool target_has_randuins_omen) const {
    if (!chance_) return {};
    auto factors = of_champion();
    if (is_wind_brother(champion_) && *chance_ > 0) {
        factors = items_are_known_ && !has_strange_item_ ? plain() : std::nullopt;
        // 2 becomes 1.9, and expected has to follow when the critical strike is sure.
        if (factors) factors->upper *= wind_brothers_share;
        if (factors) factors->expected = *chance_ < 1 ? 1 : factors->upper;
    }
    if (!factors) return {};
    if (*chance_ == 0) return 1;
    const double critical =
        factors->upper * (target_has_randuins_omen && !scenario.reference_parity ? randuins_share : 1);
    // The mean of both outcomes: a factor of 2 at a chance of 0.25 gives 0.5 + 0.75 = 1.25.
    if (scenario.average_crits) return critical * *chance_ + (1 - *chance_);
    return *chance_ >= 1 || scenario.has(Condition::critical) ? critical : factors->expected;
}

// A chance of 0.5, an amplification of 0.4 and an upper factor of 2 give 1.2.
std::optional<double> CriticalStrikes::scaled_by_chance(double amplification) const {
    const auto factors = plain();
    if (!factors || amplification < 0) return {};
    return 1 + *chance_ * amplification * (factors->upper - 1);
}

double randuin_crit_reduction(const CritFactors& factors, bool target_has_randuins_omen) {
    if (!target_has_randuins_omen || factors.upper <= 1) return factors.expected;
    // An expected factor other than 1 is a sure critical strike, so 2 becomes 1.4. Otherwise the
    // reduced strike counts only if it falls below a plain hit: min(1.4, 1) is 1.
    return factors.expected != 1 ? factors.expected * randuins_share : std::min(randuins_share * factors.upper, 1.0);
}

// A chance of 0.7 becomes 1 with 0.4 * 50 = 20 attack damage; 0.3 becomes 0.6 with none.
std::optional<DoubledCrit> double_crit_conversion(double chance) {
    constexpr double attack_damage_per_excess = 50;
    if (!std::isfinite(chance)) return {};
    return DoubledCrit{std::min(2 * chance, 1.0), std::max(2 * chance - 1, 0.0) * attack_damage_per_excess};
}

std::optional<double> jhin_attack_damage(double attack_damage, std::uint64_t level, double chance,
                                         double bonus_attack_speed) {
    if (level < 1 || level > 18 || !(chance >= 0 && chance <= 1)) return {};
    if (!std::isfinite(attack_damage) || !std::isfinite(bonus_attack_speed)) return {};
    // The share adds up level by level: 0.04 at level 1, 0.12 at 9, 0.16 at 11 and 0.44 at 18.
    double share = 0.04;
    for (std::uint64_t reached = 2; reached <= level; ++reached)
        share += reached <= 9 ? 0.01 : reached <= 11 ? 0.02 : 0.04;
    return attack_damage * (1 + share + 0.35 * chance + 0.3 * bonus_attack_speed);
}

}
