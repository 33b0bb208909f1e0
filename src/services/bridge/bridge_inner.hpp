#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/team_strategy_context.hpp"

namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::bridge {

struct SgpTokens {
    std::optional<std::string> entitlements_token;
    std::optional<std::string> league_session_token;
    std::optional<std::string> server_key;
};

// What the League client has told, with what follows from it: a changed client, phase or game changes several of these
// at once, so they have one lock. Rules that read or change several fields are functions on this record, called with
// the lock held. Who only wants to know one thing asks the functions in gameflow.hpp, champ_select.hpp and the like.
struct BridgeInner {
    // League client connection and transport
    std::optional<LcuConnection> lcu_connection;
    bool lcu_connected = false;
    Json lcu_diagnostic = Json::object({{"connected", true}});
    bool lcu_transport_available = false;
    bool lcu_transport_ever_ready = false;
    std::uint64_t lcu_transport_generation = 0;
    std::uint64_t connection_generation = 0;
    bool platform_is_riot = false;
    std::uint64_t platform_revision = 0;
    settings::Settings* settings = nullptr;
    SgpTokens sgp;
    Json lcu_runtime_catalog;
    Json end_of_game_stats;
    Json current_summoner;
    std::optional<std::string_view> rank_bracket;

    // Gameflow and game identity
    std::string raw_gameflow_phase;  // in the client's own word
    std::string_view phase_source = "unknown";
    std::uint64_t phase_changed_at_ms = 0;
    Json gameflow_session;
    std::optional<std::int64_t> gameflow_game_id;
    std::optional<std::int64_t> finished_game_id;
    std::string gameflow_local_puuid;
    bool gameflow_transport_available = false;
    std::uint64_t gameflow_transport_generation = 0;
    std::optional<AuthoritativeGameRecord> authoritative_game;
    LiveGameSessionTracker live_game_session;

    // Champion select and draft
    Json champ_select_session;
    Json left_champ_select;  // the last one, once the client has taken it away
    Json team_builder_session;
    std::int64_t queue_id = 0;
    std::int64_t map_id = 0;
    std::string game_mode;
    ChampionEntries champion_catalog;
    std::string draft_session_id;
    Json draft_challenge;
    std::uint32_t champ_select_miss_count = 0;
    std::optional<TeamStrategyRecord> team_strategy;

    // Mayhem
    Json mayhem_draft_context;
    std::optional<std::int64_t> mayhem_context_game_id;
    std::string mayhem_session_key;
    Json mayhem_overlay_data;
    Json mayhem_ocr_panel;
    std::uint64_t mayhem_data_revision = 0;
    std::vector<std::int64_t> teambuilder_pickable_champion_ids;
    std::vector<std::int64_t> teambuilder_subset_champion_ids;
};

}
