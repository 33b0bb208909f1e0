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

// The first player with this role ("TOP" … "SUPPORT") in the reference player's team, or in the other one
enum class OfTeam : bool { same, other };
const Json* find_team_player_by_role(const Json& snapshot, const Json& reference, OfTeam team, std::string_view role);

// Whether a candidate plays this champion, in this team if one is given, and nothing else about it speaks against being
// the reference player.
bool player_matches_target(const Json& reference, std::string_view champion, std::string_view team,
                           const Json& candidate);

std::optional<std::string> riot_id_parts(const Json& player);  // "name#tag"
std::string riot_id_game_name(std::string_view riot_id);       // in lower case, without the tag
int player_identity_score(const Json& a, const Json& b);       // 3: the same full name, 0: nothing in common
bool text_eq_ignore_case(std::string_view a, std::string_view b);

// Whether the game gives a player this name, or one of these. They are expected in lower case.
bool has_player_name(const Json& player, std::string_view name);
bool shares_player_name(const Json& player, std::span<const std::string> names);

struct PlayerRuneIds {
    std::optional<std::uint64_t> keystone, primary_tree, secondary_tree;
};
PlayerRuneIds player_rune_summary(const Json& runes);

}
