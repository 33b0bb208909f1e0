#pragma once
#include "services/bridge/gameflow.hpp"

// What the League client has told, kept in the bridge state for everybody. Each of these takes the state's lock for
// itself alone.
namespace tarnivel::lcu {

using bridge::BridgeState;
using bridge::LcuConnection;

// Another account, or none, ends what was known of the one before. The local WebSocket clients are told.
void set_current_summoner(BridgeState& state, Json summoner);
using bridge::current_summoner;

// Champion select. A session of a game that has been left already is refused.
bool store_champ_select_session(BridgeState& state, Json session);
Json current_primary_champ_select_session(const BridgeState& state);
bool store_teambuilder_session(BridgeState& state, Json session);
Json current_teambuilder_session(const BridgeState& state);
void clear_teambuilder_session(BridgeState& state);
void clear_teambuilder_and_mayhem_state(BridgeState& state);
void store_teambuilder_subset_champion_ids(BridgeState& state, std::vector<std::int64_t> ids);
void store_pickable_champion_ids(BridgeState& state, std::vector<std::int64_t> ids);
std::uint32_t bump_champ_select_miss_count(BridgeState& state);  // the new count
void reset_champ_select_miss_count(BridgeState& state);
// Draft result, coach plan and what else belonged to the match that has been left
void clear_match_context_caches(BridgeState& state);

// Catalogues and results
// False when the catalogue comes from a client that is no longer the connected one.
bool store_lcu_runtime_catalog(BridgeState& state, const LcuConnection& connection, Json catalog);
void store_end_of_game_stats(BridgeState& state, Json stats);
void clear_end_of_game_stats(BridgeState& state);

}
