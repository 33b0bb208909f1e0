#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/game_phase.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/lcu_connection.hpp"
#include "services/bridge/live_game_session.hpp"

namespace tarnivel::settings {
class Settings;
}

// What the League client says about itself and the current game, and what follows from it.
namespace tarnivel::bridge {

bool is_riot_platform(std::string_view region);  // all but "TENCENT", in any case

// Before anything else: the last server family is known from the start.
void begin_with_settings(BridgeState& state, settings::Settings& settings);

// A changed client empties what belonged to the old one. The last server family is remembered in the settings.
void set_current_lcu_connection(BridgeState& state, std::optional<LcuConnection> connection);
std::optional<LcuConnection> current_lcu_connection(const BridgeState& state);

Json current_summoner(const BridgeState& state);  // the player who is signed in to the client; null when unknown

// False when another connection is stored by now, or nothing changes.
bool set_lcu_transport_available(BridgeState& state, const LcuConnection& connection, bool available);

struct LcuTransportStatus {
    std::uint64_t generation = 0;
    bool available = false;
    bool ever_ready = false;
};
LcuTransportStatus lcu_transport_status(const BridgeState& state);

// The phase in the client's own word. The source says where it came from: "ws" or "http". Every report is told to the
// WebSocket clients, a repeated one too.
void set_gameflow_phase(BridgeState& state, std::string word, std::string_view source);
GamePhase current_gameflow_phase(const BridgeState& state);      // the phase that counts
GamePhase current_raw_gameflow_phase(const BridgeState& state);  // as received

// May wait while a recording is being changed: not for a thread that others wait for.
void set_gameflow_session(BridgeState& state, Json session);
Json current_gameflow_session(const BridgeState& state);
std::optional<std::int64_t> current_game_id(const BridgeState& state);
std::int64_t current_map_id(const BridgeState& state);       // 0 when it isn't known
std::string current_game_id_text(const BridgeState& state);  // empty when there is none

struct AuthoritativeGameRecord {
    std::optional<std::filesystem::path> lockfile_path;
    std::int64_t game_id = 0;
    ClientRegionMode region_mode = ClientRegionMode::Unknown;
};

// The client installation that the running game belongs to, while that game is really being played.
std::optional<AuthoritativeGameRecord> authoritative_game_record(BridgeState& state);

LiveGameSessionView current_live_game_session(BridgeState& state);
bool is_match_in_progress(BridgeState& state);  // by the game's own word, else by the client's
LiveGameSessionView report_live_client_failure(BridgeState& state);
LiveGameSessionView report_live_client_snapshot(BridgeState& state, bool time_valid, double game_time,
                                                std::optional<std::string> roster);

}
