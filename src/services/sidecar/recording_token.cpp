/*
 * Ties a random token to the game being recorded, and gives it out just for a match context of
 * that same game.
 */
#include "services/sidecar/recording_token.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::sidecar {

void set_minimap_recording_token(SidecarMatchContextState& state, std::optional<std::int64_t> recorded_game_id) {
    const bool has_token = !state.recording_token.empty();
    // A repeated call for the same game keeps the token, and clearing an empty one does nothing. A
    // real change zeroes last_sent_ms too.
    if (recorded_game_id ? has_token && state.recording_token_game_id == *recorded_game_id : !has_token) return;
    state.recording_token = recorded_game_id ? replace_all(random_uuid(), "-", "") : "";
    state.recording_token_game_id = recorded_game_id.value_or(0);
    state.last_sent_ms = 0;
}

std::string minimap_recording_token_for(const SidecarMatchContextState& state, const Json& context) {
    const bool is_given =
        state.capabilities.minimap_recording && state.match.on_rift && context["active"].as_bool() == true &&
        parse_i64(text_of(context["gameId"])) == state.recording_token_game_id && has_full_champion_roster(context);
    return is_given ? state.recording_token : "";
}

}
