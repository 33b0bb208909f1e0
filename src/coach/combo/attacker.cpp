/*
 * Reads the attacker's stats, items, ranks and reach from the live match and sets them against the
 * champion's own values at its level. Whatever can't be read becomes an empty optional or
 * Reach::unknown instead of a guessed number, so callers can tell a missing value from a real
 * zero. The functions keep no state; only CarriedItems refers back to the player it was made from.
 */
#include "coach/combo/attacker.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/combat_values.hpp"

namespace tarnivel::coach {

namespace {

constexpr double melee_below = 300;

const Json& values_of(std::string_view champion) { return combat_values()["champions"][champion]; }

}

// All or nothing: without attack damage, ability power, level or the champion's innate attack
// damage there are no stats. An attack damage of 150 over an innate 90 gives a bonus of 60, and
// one below the innate value gives 0.
std::optional<AttackerStats> combo_attacker_stats(const OwnState& own, const LivePlayer& attacker) {
    const auto level = champion_level(attacker);
    if (!own.attack_damage || !own.ability_power || !level) return {};
    const auto innate = champion_stat(values_of(attacker.champion), "attackdamage", *level);
    if (!innate) return {};
    return AttackerStats{*own.attack_damage, *own.ability_power, std::max(*own.attack_damage - *innate, 0.0), *level};
}

// The items are viewed, not copied, so the player must outlive this object. An empty list that is
// known differs from an unknown one, yet has answers false for both.
CarriedItems::CarriedItems(const LivePlayer& player) : are_known_(player.items.has_value()) {
    if (are_known_) items_ = *player.items;
}

bool CarriedItems::has(std::uint64_t id) const { return std::ranges::find(items_, id, &LiveItem::id) != items_.end(); }

std::optional<std::uint64_t> action_rank(const OwnState& own, std::string_view action) {
    if (action == "AA") return 1;
    const auto rank = own.rank(action);
    // A missing rank compares as less than any number, so it passes the test and is returned still
    // missing. A rank above the limit becomes missing too.
    return rank <= (action == "R" ? 3U : 5U) ? rank : std::nullopt;
}

// Levels 6 to 10 give rank 1, 11 to 15 rank 2, and 16 and above rank 3.
std::uint64_t aphelios_r_rank(std::uint64_t level) { return level > 15 ? 3 : level > 10 ? 2 : level > 5 ? 1 : 0; }

std::vector<std::optional<std::uint64_t>> combo_step_ranks(const OwnState& own, std::span<const std::string> actions,
                                                           std::string_view champion, std::uint64_t level) {
    // Gets one entry for each action, in the same order, with unknown ranks left empty so that
    // positions still match the steps.
    std::vector<std::optional<std::uint64_t>> ranks;
    for (const std::string& action : actions) {
        if (champion == "aphelios" && action == "R") {
            ranks.emplace_back(aphelios_r_rank(level));
        } else if (champion == "nidalee" && action == "R") {
            const auto rank = own.rank(action);
            // This R may reach rank 4, which action_rank would refuse.
            ranks.push_back(rank && *rank < 5 ? rank : std::nullopt);
        } else if (champion == "jayce" && one_of(action, {"Q", "W", "E"})) {
            ranks.push_back(own.rank(action));
        } else {
            ranks.push_back(action_rank(own, action));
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

SelfStats combo_self_stats(const OwnState& own, const LivePlayer& attacker, std::string_view champion) {
    const auto level = champion_level(attacker);
    if (!level) return {};
    // A value that is missing on either side empties only its own field, and one below the innate
    // value counts as no bonus.
    const auto above = [&](std::optional<double> now, std::string_view name) -> std::optional<double> {
        const auto innate = champion_stat(values_of(champion), name, *level);
        return now && innate ? std::optional(std::max(*now - *innate, 0.0)) : std::nullopt;
    };
    // Filled by position, so the order must stay that of the fields in SelfStats.
    return {above(own.armor, "armor"), above(own.magic_resist, "spellblock"), above(own.max_health, "hp"),
            above(maximum_mana(own), "mana")};
}

std::optional<double> maximum_mana(const OwnState& own) {
    return ascii_equal(own.resource_type, "MANA") ? own.max_resource : std::nullopt;
}

std::optional<double> attack_range(const OwnState& own, std::string_view champion) {
    return own.attack_range ? own.attack_range : values_of(champion)["attackRange"].as_f64();
}

Reach reach_of(std::optional<double> range) {
    // A range of zero or less tells nothing about the champion, so it counts as unknown. A range
    // of exactly 300 is already ranged.
    if (!range || *range <= 0) return Reach::unknown;
    return *range < melee_below ? Reach::melee : Reach::ranged;
}

}
