#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "services/sidecar/match_candidate.hpp"
#include "services/sidecar/match_state.hpp"
#include "services/sidecar/nameplates.hpp"

// Which match is played and who is in it, as the sidecar is told; its frames are checked against that.
namespace tarnivel::sidecar {

// What the running sidecar says it can do
struct SidecarCapabilities {
    bool match_context = false, partial_roster = false;
    bool minimap_diagnostics = false, minimap_candidates = false, minimap_recording = false,
         minimap_ally_deaths = false;
};

struct SidecarMatchContextState {
    explicit SidecarMatchContextState(std::uint64_t created_ms = 0) : id_epoch_ms(created_ms) {}

    MatchState match;
    Json current, last_candidate;  // hp_match_context_v1; null while there is none
    std::uint64_t id_epoch_ms = 0, context_counter = 0;
    std::optional<NameplateLevelRoster> level_roster;

    // The handshake with one generation of the sidecar
    std::optional<std::uint64_t> seen_generation, protocol_generation;
    std::optional<std::uint64_t> last_protocol_check_ms;
    SidecarCapabilities capabilities;

    std::uint64_t last_sent_ms = 0;  // 0: the next pass sends without waiting
    bool acknowledged = false;       // the sidecar knows that no match is played
    std::optional<bool> last_candidates_flag;

    std::int64_t recording_token_game_id = 0;
    std::string recording_token;
};

bool has_full_champion_roster(const Json& context);

// Takes over the match as the game tells it now (match_candidate.hpp); null when none is played. It keeps its id as
// long as its clock goes on.
void update_sidecar_match_context(SidecarMatchContextState& state, Json candidate, std::uint64_t now_ms);
void deactivate_sidecar_match_context(SidecarMatchContextState& state, std::uint64_t now_ms);

// Null when no match is played, or its clock has stood still for five seconds.
Json sidecar_match_context_active(const SidecarMatchContextState& state, std::uint64_t now_ms);
// The active match as a reading of the game tells it that may be newer; null when that is of another match.
Json refresh_match_context_for_coach(const Json& context, const MatchReading& reading);

// The sidecar is asked once in each generation what it can do, and again until it has answered.
bool should_refresh_sidecar_protocol(SidecarMatchContextState& state, std::uint64_t generation, std::uint64_t now_ms);
void record_sidecar_capabilities(SidecarMatchContextState& state, std::uint64_t generation, const Json& protocol);

// What the sidecar is to be told now; null when that can wait.
Json next_match_context_document(SidecarMatchContextState& state, bool candidates_enabled, std::uint64_t now_ms);
void acknowledge_match_context(SidecarMatchContextState& state, const Json& sent);

}
