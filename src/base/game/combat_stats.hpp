#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// What two champions bring to a fight: values by level, resistances with items, and penetration. Nothing is given where
// the match or our data doesn't tell a value.
namespace tarnivel {

struct LivePlayer;

std::optional<std::uint64_t> champion_level(const LivePlayer& player);  // 1 to 18

// A value such as "armor" of a champion in combat_values(), at a level
std::optional<double> champion_stat(const Json& champion, std::string_view name, std::uint64_t level);
double growth_at_level(std::uint64_t level);  // how many times its growth a value has gained

// The resistance that counts is (base + bonus * bonus_share) * share - flat.
struct Penetration {
    double share = 1;
    double bonus_share = 1;
    double flat = 0;
};
double effective_resistance(double base, double bonus, const Penetration& penetration);
double after_resistance(double damage, double base, double bonus, const Penetration& penetration);

struct TargetDefenses {
    double armor = 0, bonus_armor = 0;  // bonuses come from items
    double magic_resist = 0, bonus_magic_resist = 0;
    double health = 0, bonus_health = 0;  // the bonus is part of the health
    bool has_randuins_omen = false;
    bool has_plated_steelcaps = false;
};
// Nothing when a single item isn't known: it may be the one that saves the target.
std::optional<TargetDefenses> target_defenses(const LivePlayer& player);

// In all, of the summoner spell; nothing for levels that no champion has
std::optional<double> ignite_damage(std::uint64_t level);

}
