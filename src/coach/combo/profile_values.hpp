#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "coach/combo/damage_parts.hpp"

// Reads the numbers of combo_profiles.json. What is missing, or isn't there for that rank or level, is nothing.
namespace tarnivel::coach {

// {version, champions: {"ahri": {"Q": {damage: {type, base, ap, totalAD, bonusAD}, …}, …}}}; values by rank. Slots of a
// second form have names of their own, such as "QSpider".
const Json& combo_profiles();
const Json& combo_profile(std::string_view champion);

// A number, or one for each rank
std::optional<double> rank_value(const Json& record, std::string_view key, std::uint64_t rank);
// 18 numbers, or those of levels 1 and 18 with a straight line between them
std::optional<double> level_value(const Json& record, std::string_view key, std::uint64_t level);

struct CasterStats {
    double attack_damage = 0;
    double ability_power = 0;
    double bonus_attack_damage = 0;
};
// A number for each rank, or base, ap, totalAD and bonusAD by rank, which add up
std::optional<double> formula_value(const Json& record, std::string_view key, std::uint64_t rank,
                                    const CasterStats& stats);

// By the damage's type: "physical", "magic", "true" or "mixed_equal"
std::optional<DamageParts> damage_of_type(const Json& damage, double amount);

}
