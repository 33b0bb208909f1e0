#pragma once
#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// An enemy as an attacker. The game tells this of the player's own champion alone, so it is made up from the enemy's
// level, items and runes.
struct OpponentAttacker {
    OwnState own;  // without ranks or runes where nobody can tell them
    double bonus_attack_damage = 0;
    double crit_chance = 0;          // of all items, also above one
    std::vector<std::string> notes;  // codes of what isn't in the stats
};
struct OpponentBuild {
    std::string_view champion;
    std::uint64_t level = 1;
    std::span<const std::uint64_t> items, runes;        // everybody has runes: none are unknown ones
    MatchRole role = MatchRole::unknown;                // by which champions learn their spells
    std::optional<std::array<std::uint64_t, 4>> ranks;  // where they are known
};
// Nothing when one of the values isn't known that make up the stats.
std::optional<OpponentAttacker> opponent_attacker(const OpponentBuild& build);

// Yasuo's, Yone's and Jhin's critical strikes turn into attack damage. Once; false when a value is missing, or the
// second time.
bool convert_crits(OpponentAttacker& attacker, std::string_view champion, std::uint64_t level);

// The ranks of Q, W, E and R of someone who learns his spells in an order such as "QEW"
std::optional<std::array<std::uint64_t, 4>> ranks_at_level(std::string_view order, std::uint64_t level);

}
