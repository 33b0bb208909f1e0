#pragma once
#include "services/lcu/inspector/player_data.hpp"
#include "services/lcu/inspector/roster.hpp"

// The document that pages show of the players of a lobby, champion select or match.
namespace tarnivel::lcu {

// In a match there is more to see of each player.
std::uint32_t history_load_count(std::string_view stage);

// With what the earlier document of the same roster knows of the players. A roster without players gives the empty one.
Json build_inspector_snapshot(const InspectorRoster& roster, bool active, const Json& earlier, std::uint64_t now_ms);

void apply_player_load_result(const PlayerLoadResult& result, Json& player);
void refresh_inspector_summary(Json& document, bool active, std::uint64_t now_ms);

// Everybody who may be looked up has been.
bool roster_players_settled(const Json& document, const InspectorRoster& roster);

}
