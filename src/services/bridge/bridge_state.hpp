#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/clock.hpp"
#include "base/core/json.hpp"
#include "platform/tracker/window_info.hpp"
#include "services/bridge/lcu_connection.hpp"
#include "services/bridge/live_game_session.hpp"

namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::bridge {

struct AuthoritativeGameRecord {
    std::optional<std::filesystem::path> lockfile_path;
    std::int64_t game_id = 0;
    ClientRegionMode region_mode = ClientRegionMode::Unknown;
};

struct GameInstanceMarker {
    std::optional<std::int64_t> game_id;
    std::uint64_t instance = 0;
    bool active = false;
    std::uint8_t last_transition = 0xFF;  // 0 started, 1 ended, 2 game changed, 0xFF none yet
};

struct ChampionEntry {
    std::string key;
    std::string name;
};

struct SgpTokens {
    std::optional<std::string> entitlements_token;
    std::optional<std::string> league_session_token;
    std::optional<std::string> server_key;
};

struct LineupSignature {
    std::vector<std::string> allies, enemies;  // sorted
    bool operator==(const LineupSignature&) const = default;
};

struct TeamStrategyRecord {
    std::optional<std::int64_t> bound_game_id;
    LineupSignature lineup;
    std::string role;
    std::string voice;
    std::vector<Json> cues;
    Json context;
    bool has_lineup_coach = false;
};

// How the main overlay shall show the draft on Summoner's Rift.
struct PregameLayout {
    enum class Mode { floating, docked, none };  // docked to the League client's window
    enum class View { compact, expanded, full, rail };
    Mode mode = Mode::none;
    View view = View::compact;
    bool operator==(const PregameLayout&) const = default;
};

struct AlgoKeyedCache {
    std::string key;
    TimePoint stored_at;
    Json value;
};

// One local WebSocket client: its outgoing queue's sending end. False from `send` means that the connection is gone.
struct WsClient {
    std::function<bool(std::shared_ptr<const std::string>)> send;
    bool authenticated = false;
};

// The live state that the native subsystems share. Rules that read or change several fields are functions on this
// record, called with the lock held; BridgeState wraps them once.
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
    Json shortcuts_sync = Json::object();

    // Gameflow and game identity
    std::string raw_gameflow_phase;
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
    GameInstanceMarker game_instance_marker;

    // Champion select and draft
    Json champ_select_session;
    Json team_builder_session;
    std::int64_t queue_id = 0;
    std::int64_t map_id = 0;
    std::string game_mode;
    std::unordered_map<std::uint64_t, ChampionEntry> champion_catalog;
    std::string draft_session_id;
    std::optional<std::string> draft_focus_role;
    std::string style_preference = "balanced";
    Json lane_correction;
    Json algo_result;
    Json draft_challenge;
    std::uint32_t champ_select_miss_count = 0;

    // Mayhem
    Json mayhem_draft_context;
    std::optional<std::int64_t> mayhem_context_game_id;
    std::string mayhem_session_key;
    Json mayhem_overlay_data;
    Json mayhem_ocr_panel;
    std::uint64_t mayhem_data_revision = 0;
    std::vector<std::int64_t> teambuilder_pickable_champion_ids;
    std::vector<std::int64_t> teambuilder_subset_champion_ids;
    bool mayhem_ocr_flag = false;

    // Caches whose rules stand with their writers
    Json coach_plan;
    Json coach_session_profile;
    Json quest_state;
    std::uint64_t quest_state_updated_at_ms = 0;
    Json quest_progress;
    Json runtime_evidence;
    std::uint64_t runtime_evidence_received_at_ms = 0;
    std::vector<Json> coach_notes;
    std::optional<TeamStrategyRecord> team_strategy;
    std::optional<AlgoKeyedCache> algo_keyed_cache;

    // Overlays and windows
    Json overlay_runtime_snapshot;
    bool overlay_collapsed = false;
    bool overlay_main_mouse_ignored = true;
    std::set<std::string, std::less<>> manually_hidden_overlays;
    bool scoreboard_key_held = false;
    PregameLayout pregame_layout;
    std::optional<WindowInfo> latest_tracked_window;

    // Player inspector
    Json inspector_snapshot;
    std::string inspector_key;
    std::uint64_t inspector_generation = 0;
    std::set<std::string, std::less<>> inspector_watchers;  // who has it switched on
    bool inspector_active = false;                          // kept on by a share room
    std::vector<std::string> inspector_list;                // the puuids that may be looked up

    // Local WebSocket clients
    std::unordered_map<std::uint64_t, WsClient> ws_clients;
    std::uint64_t next_ws_client_id = 1;
};

// The shared record and the operations that other subsystems call. Accessors copy out under the lock and never fail.
// Lock order: recording runtime, connection_update_lock, inner, settings document.
class BridgeState {
public:
    explicit BridgeState(Clock& clock = system_clock()) : clock_(clock) {}
    BridgeState(const BridgeState&) = delete;

    Guarded<BridgeInner> inner;
    std::mutex connection_update_lock;  // orders connection changes and Mayhem refreshes; guards nothing else
    Signal scoreboard_key_notify;

    Clock& clock() const { return clock_; }

private:
    Clock& clock_;
};

}
