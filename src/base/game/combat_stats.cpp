#include "base/game/combat_stats.hpp"
#include <algorithm>
#include <string>
#include "base/game/combat_values.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel {

namespace {

constexpr std::uint64_t highest_level = 18;
constexpr std::uint64_t most_of_one_item = 9;
constexpr std::uint64_t randuins_omen = 3143, plated_steelcaps = 3047;

std::optional<double> share_left(const Json& value) {
    const auto share = value.as_f64();
    return share && *share > 0 && *share <= 1 ? share : std::nullopt;
}

bool add_item(TargetDefenses& defenses, const Json& item) {
    const auto id = item["itemID"].as_u64();
    if (!id) return false;
    if (*id == 0) return true;
    const Json& values = combat_values()["items"][std::to_string(*id)];
    const auto armor = values["armor"].as_f64(), magic_resist = values["magicResist"].as_f64(),
               health = values["health"].as_f64();
    if (!armor || !magic_resist || !health) return false;

    const auto count =
        static_cast<double>(std::clamp<std::uint64_t>(item["count"].as_u64().value_or(1), 1, most_of_one_item));
    defenses.bonus_armor += *armor * count;
    defenses.bonus_magic_resist += *magic_resist * count;
    defenses.bonus_health += *health * count;
    defenses.has_randuins_omen |= *id == randuins_omen;
    defenses.has_plated_steelcaps |= *id == plated_steelcaps;
    return true;
}

}

std::optional<std::uint64_t> champion_level(const Json& player) {
    const auto level = player["level"].as_f64();
    if (!level || *level < 1 || *level > highest_level || *level != std::floor(*level)) return {};
    return static_cast<std::uint64_t>(*level);
}

double growth_at_level(std::uint64_t level) {
    const double gained = static_cast<double>(level) - 1;
    return gained * (0.7025 + 0.0175 * gained);
}

std::optional<double> champion_stat(const Json& champion, std::string_view name, std::uint64_t level) {
    const auto base = champion[name].as_f64();
    const auto growth = champion[name == "mana" ? "manaGrowth" : std::string(name) + "perlevel"].as_f64();
    if (!base || !growth) return {};
    return *base + *growth * growth_at_level(level);
}

std::optional<Penetration> penetration_of(const Json& champion_stats, Resistance resistance) {
    const bool magic = resistance == Resistance::magic;
    const auto share = share_left(champion_stats[magic ? "magicPenetrationPercent" : "armorPenetrationPercent"]);
    const auto bonus_share =
        share_left(champion_stats[magic ? "bonusMagicPenetrationPercent" : "bonusArmorPenetrationPercent"]);

    // The game tells the same penetration under one name or the other.
    const auto flat = champion_stats[magic ? "magicPenetrationFlat" : "armorPenetrationFlat"].as_f64();
    const auto lethality = champion_stats[magic ? "magicLethality" : "physicalLethality"].as_f64();
    const double larger = std::max(flat.value_or(-1), lethality.value_or(-1));
    if (!share || !bonus_share || larger < 0) return {};
    return Penetration{*share, *bonus_share, larger};
}

double effective_resistance(double base, double bonus, const Penetration& penetration) {
    if (base + bonus < 0) return base + bonus;
    return std::max((base + bonus * penetration.bonus_share) * penetration.share - penetration.flat, 0.0);
}

double after_resistance(double damage, double base, double bonus, const Penetration& penetration) {
    const double counts = effective_resistance(base, bonus, penetration);
    return counts < 0 ? damage * (2 - 100 / (100 - counts)) : damage * 100 / (100 + counts);
}

std::optional<TargetDefenses> target_defenses(const Json& player) {
    const auto level = champion_level(player);
    const Json& champion = combat_values()["champions"][player_champion_key(player)];
    if (!level || !player["items"].is_array()) return {};
    const auto armor = champion_stat(champion, "armor", *level), health = champion_stat(champion, "hp", *level),
               magic_resist = champion_stat(champion, "spellblock", *level);
    if (!armor || !magic_resist || !health) return {};

    TargetDefenses defenses{.armor = *armor, .magic_resist = *magic_resist};
    for (const Json& item : player["items"].items())
        if (!add_item(defenses, item)) return {};
    defenses.health = *health + defenses.bonus_health;
    return defenses;
}

std::optional<double> ignite_damage(std::uint64_t level) {
    if (level < 1 || level > highest_level) return {};
    return spell_catalog()["ignite"]["damageByLevel"][level - 1].as_f64();
}

}
