/*
 * Works out a champion's values at a level, adds what items give to defenses, and turns raw damage
 * into what gets through resistance. target_defenses combines champion_stat with the sums that
 * add_item builds up; the resistance functions are plain arithmetic on the caller's numbers. A
 * value missing from the documents makes the result empty and isn't counted as zero.
 */
#include "base/game/combat_stats.hpp"
#include <algorithm>
#include <string>
#include "base/game/combat_values.hpp"
#include "base/game/live_match.hpp"

namespace tarnivel {

namespace {

constexpr std::uint64_t highest_level = 18;
constexpr std::uint64_t most_of_one_item = 9;
constexpr std::uint64_t randuins_omen = 3143, plated_steelcaps = 3047;

bool add_item(TargetDefenses& defenses, const LiveItem& item) {
    const Json& values = combat_values()["items"][std::to_string(item.id)];
    const auto armor = values["armor"].as_f64(), magic_resist = values["magicResist"].as_f64(),
               health = values["health"].as_f64();
    // All three values must be there, so an item without armor has to say 0; a gap makes
    // target_defenses give nothing.
    if (!armor || !magic_resist || !health) return false;

    const auto count = static_cast<double>(std::min(item.count, most_of_one_item));
    defenses.bonus_armor += *armor * count;
    defenses.bonus_magic_resist += *magic_resist * count;
    defenses.bonus_health += *health * count;
    defenses.has_randuins_omen |= item.id == randuins_omen;
    defenses.has_plated_steelcaps |= item.id == plated_steelcaps;
    return true;
}

}

std::optional<std::uint64_t> champion_level(const LivePlayer& player) {
    // An empty level compares below every number, so the first test turns it away together with 0.
    return player.level >= 1U && player.level <= highest_level ? player.level : std::nullopt;
}

double growth_at_level(std::uint64_t level) {
    const double gained = static_cast<double>(level) - 1;
    // Level 1 gives 0, level 2 gives 0.72 and level 18 gives 17 * (0.7025 + 0.2975) = 17: early
    // levels add less than late ones.
    return gained * (0.7025 + 0.0175 * gained);
}

std::optional<double> champion_stat(const Json& champion, std::string_view name, std::uint64_t level) {
    const auto base = champion[name].as_f64();
    const auto growth = champion[name == "mana" ? "manaGrowth" : std::string(name) + "perlevel"].as_f64();
    if (!base || !growth) return {};
    return *base + *growth * growth_at_level(level);
}

double effective_resistance(double base, double bonus, const Penetration& penetration) {
    // A resistance already below zero is left alone, as penetration has nothing to take from it.
    if (base + bonus < 0) return base + bonus;
    // With base 40, bonus 60, bonus_share 0.5 and flat 10, 60 counts. Flat penetration stops at
    // zero.
    return std::max((base + bonus * penetration.bonus_share) * penetration.share - penetration.flat, 0.0);
}

double after_resistance(double damage, double base, double bonus, const Penetration& penetration) {
    const double counts = effective_resistance(base, bonus, penetration);
    // A resistance of 100 halves the damage; one of -100 raises it to 1.5 times, since 2 - 100 /
    // 200 = 1.5.
    return counts < 0 ? damage * (2 - 100 / (100 - counts)) : damage * 100 / (100 + counts);
}

std::optional<TargetDefenses> target_defenses(const LivePlayer& player) {
    const auto level = champion_level(player);
    const Json& champion = combat_values()["champions"][player.champion];
    if (!level || !player.items) return {};
    const auto armor = champion_stat(champion, "armor", *level), health = champion_stat(champion, "hp", *level),
               magic_resist = champion_stat(champion, "spellblock", *level);
    if (!armor || !magic_resist || !health) return {};

    TargetDefenses defenses{.armor = *armor, .magic_resist = *magic_resist};
    for (const LiveItem& item : *player.items)
        if (!add_item(defenses, item)) return {};
    // The bonus is complete only after the loop, so the total has to be formed here.
    defenses.health = *health + defenses.bonus_health;
    return defenses;
}

std::optional<double> ignite_damage(std::uint64_t level) {
    if (level < 1 || level > highest_level) return {};
    // The list starts at level 1, hence the shift; the check above keeps it from wrapping at 0.
    return spell_catalog()["ignite"]["damageByLevel"][level - 1].as_f64();
}

}
