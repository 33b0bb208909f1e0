#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Who is who in a running match. The game tells the local player twice, as the active player and as one of all players,
// and other sources describe players in their own ways. Nothing is guessed: two candidates are none.
namespace tarnivel {

// The entry that the description belongs to: by its names, else by team and champion. The context may know the own side
// ("mapSide") and champion ("myHero") where the description doesn't.
const Json* find_player_entry(const Json& player, std::span<const Json> entries, const Json& context = {});

// The local player: the entry among all players, else the active player as the game tells it; null outside a match.
const Json& active_player_json(const Json& snapshot, const Json& context = {});
// The same for callers that need the team: none without one.
const Json* active_player_roster_entry_by(const Json& snapshot, const Json& context);

std::optional<std::string> riot_id_parts(const Json& player);  // "name#tag"
std::string riot_id_game_name(std::string_view riot_id);       // in lower case, without the tag
int player_identity_score(const Json& a, const Json& b);       // 3: the same full name, 0: nothing in common
bool text_eq_ignore_case(std::string_view a, std::string_view b);

struct PlayerRuneIds {
    std::optional<std::uint64_t> keystone, primary_tree, secondary_tree;
};
PlayerRuneIds player_rune_summary(const Json& runes);

}
