/*
 * Looks up a champion's numbers in one JSON table that stays loaded for the whole run, and turns
 * them into amounts. The readers pass a failure on as an empty optional, so that a caller can tell
 * a missing number from a zero. formula_value rests on rank_value for each of its factors, and
 * damage_of_type sorts an amount into its parts.
 */
#include "coach/combo/profile_values.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::coach {

const Json& combo_profiles() {
    static const Json profiles = json_resource("game/combo_profiles.json");
    return profiles;
}

const Json& combo_profile(std::string_view champion) { return combo_profiles()["champions"][champion]; }

std::optional<double> rank_value(const Json& record, std::string_view key, std::uint64_t rank) {
    const Json& value = record[key];
    if (!value.is_array()) return value.as_f64();
    // Ranks count from one and the array from zero. Rank 0 stops here, as rank - 1 would wrap
    // around to a huge index.
    return rank > 0 ? value[rank - 1].as_f64() : std::nullopt;
}

std::optional<double> level_value(const Json& record, std::string_view key, std::uint64_t level) {
    constexpr std::uint64_t levels = 18;
    const Json& values = record[key];
    if (level < 1 || level > levels) return {};
    if (values.size() != 2) return values[level - 1].as_f64();
    const auto first = values[0].as_f64(), last = values[1].as_f64();
    if (!first || !last) return {};
    // With 100 and 270 in the array, level 10 gives 100 + 170 * 9 / 17 = 190.
    return *first + (*last - *first) * static_cast<double>(level - 1) / (levels - 1);
}

std::optional<double> formula_value(const Json& record, std::string_view key, std::uint64_t rank,
                                    const CasterStats& stats) {
    const Json& formula = record[key];
    if (!formula.is_object()) return rank_value(record, key, rank);
    const auto base = rank_value(formula, "base", rank), ap = rank_value(formula, "ap", rank),
               total_ad = rank_value(formula, "totalAD", rank), bonus_ad = rank_value(formula, "bonusAD", rank);
    // One absent factor voids the sum, so a formula has to spell out its zeros too.
    if (!base || !ap || !total_ad || !bonus_ad) return {};
    return *base + *ap * stats.ability_power + *total_ad * stats.attack_damage + *bonus_ad * stats.bonus_attack_damage;
}

std::optional<DamageParts> damage_of_type(const Json& damage, double amount) {
    const std::string_view type = text_of(damage["type"]);
    if (type == "physical") return physical_damage(amount);
    if (type == "magic") return magic_damage(amount);
    if (type == "true") return true_damage(amount);
    if (type == "mixed_equal") return DamageParts{amount / 2, amount / 2, 0};
    return {};
}

}
