#include "coach/combo/attacker.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {

namespace {

constexpr double melee_below = 300;

const Json& values_of(std::string_view champion) { return combat_values()["champions"][champion]; }

}

std::optional<AttackerStats> combo_attacker_stats(const Json& snapshot, const Json& attacker) {
    const Json& stats = snapshot["activePlayer"]["championStats"];
    const auto attack_damage = stats["attackDamage"].as_f64(), ability_power = stats["abilityPower"].as_f64();
    const auto level = champion_level(attacker);
    if (!attack_damage || !ability_power || !level) return {};
    const auto own = champion_stat(values_of(player_champion_key(attacker)), "attackdamage", *level);
    if (!own) return {};
    return AttackerStats{*attack_damage, *ability_power, std::max(*attack_damage - *own, 0.0), *level};
}

CarriedItems::CarriedItems(const Json& player) {
    const Json& items = player["items"];
    are_known_ = items.is_array();
    ids_.reserve(items.size());
    for (const Json& item : items.items()) {
        const auto id = item["itemID"].as_u64();
        are_known_ &= id.has_value();
        if (id) ids_.push_back(*id);
    }
}

bool CarriedItems::has(std::uint64_t id) const { return std::ranges::find(ids_, id) != ids_.end(); }

std::optional<std::uint64_t> ability_level_of(const Json& snapshot, std::string_view slot) {
    constexpr std::uint64_t beyond = 7;
    // The game tells them in two places, and the first may be late.
    const Json& own = snapshot["activePlayerAbilities"];
    const Json& abilities = own.empty() ? snapshot["activePlayer"]["abilities"] : own;
    const auto level = abilities[slot]["abilityLevel"].as_u64();
    return level && *level < beyond ? level : std::nullopt;
}

std::optional<std::uint64_t> action_rank(const Json& snapshot, std::string_view action) {
    if (action == "AA") return 1;
    const auto level = ability_level_of(snapshot, action);
    return level && *level <= (action == "R" ? 3U : 5U) ? level : std::nullopt;
}

std::uint64_t aphelios_r_rank(std::uint64_t level) { return level > 15 ? 3 : level > 10 ? 2 : level > 5 ? 1 : 0; }

std::vector<std::optional<std::uint64_t>> combo_step_ranks(const Json& snapshot, std::span<const std::string> actions,
                                                           std::string_view champion, std::uint64_t level) {
    std::vector<std::optional<std::uint64_t>> ranks;
    for (const std::string& action : actions) {
        if (champion == "aphelios" && action == "R") {
            ranks.emplace_back(aphelios_r_rank(level));
        } else if (champion == "nidalee" && action == "R") {
            const auto rank = ability_level_of(snapshot, action);
            ranks.push_back(rank && *rank < 5 ? rank : std::nullopt);
        } else if (champion == "jayce" && one_of(action, {"Q", "W", "E"})) {
            ranks.push_back(ability_level_of(snapshot, action));
        } else {
            ranks.push_back(action_rank(snapshot, action));
        }
    }
    return ranks;
}

std::optional<double> SelfStats::by_name(std::string_view name) const {
    if (name == "bonusArmor") return bonus_armor;
    if (name == "bonusMagicResist") return bonus_magic_resist;
    if (name == "bonusHealth") return bonus_health;
    if (name == "bonusMana") return bonus_mana;
    return {};
}

SelfStats combo_self_stats(const Json& snapshot, const Json& attacker, std::string_view champion) {
    const auto level = champion_level(attacker);
    if (!level) return {};
    const Json& stats = snapshot["activePlayer"]["championStats"];
    const auto above = [&](std::optional<double> now, std::string_view name) -> std::optional<double> {
        const auto own = champion_stat(values_of(champion), name, *level);
        return now && own ? std::optional(std::max(*now - *own, 0.0)) : std::nullopt;
    };
    return {above(stats["armor"].as_f64(), "armor"), above(stats["magicResist"].as_f64(), "spellblock"),
            above(stats["maxHealth"].as_f64(), "hp"), above(maximum_mana(stats), "mana")};
}

std::optional<double> maximum_mana(const Json& champion_stats) {
    if (!ascii_equal(text_of(champion_stats["resourceType"]), "MANA")) return {};
    return champion_stats["resourceMax"].as_f64();
}

std::optional<double> attack_range(const Json& snapshot, std::string_view champion) {
    if (const auto told = snapshot["activePlayer"]["championStats"]["attackRange"].as_f64()) return told;
    return values_of(champion)["attackRange"].as_f64();
}

Reach reach_of(std::optional<double> range) {
    if (!range || *range <= 0) return Reach::unknown;
    return *range < melee_below ? Reach::melee : Reach::ranged;
}

}
