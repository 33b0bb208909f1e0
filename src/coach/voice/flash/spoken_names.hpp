#pragma once
#include <array>
#include <bitset>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_snapshot.hpp"

// Champions as players name them when they speak or type in a hurry
namespace tarnivel::coach {

// The form in which names are compared: "Nunu & Willump" and "nunu and willump" are "nunuandwillump".
std::string champion_name_key(std::string_view name);

using NameKeys = std::vector<std::string>;  // all that one champion, or several, may be called
using RoleFlags = std::bitset<team_size>;   // in the order of known_match_roles

struct SpokenNames {
    std::array<NameKeys, team_size> enemies;  // by role
    NameKeys allies;
};

// Whether somebody called `word` is meant by this name; "zeds" is Zed, too.
bool names_match(std::string_view word_key, std::string_view name_key);

// Where the name ends with which the text begins. Spaces, dots and apostrophes within it don't matter.
std::optional<std::size_t> match_name_prefix(std::string_view text, std::string_view name_key);

// A name with one slip of the ear or of the finger
bool fuzzy_name_match(std::string_view key, const NameKeys& names);
struct MisheardName {
    std::size_t end = 0;
    RoleFlags enemies;  // the roles of those who may be meant
    bool may_be_ally = false;
};
std::optional<MisheardName> fuzzy_champion_prefix(std::string_view text, const SpokenNames& names);

}
