#pragma once
#include "services/bridge/bridge_state.hpp"

// The one draft that pages, draft algorithm and training challenges work on, and its Mayhem context.
namespace tarnivel::bridge {

std::string ensure_draft_session_id(BridgeState& state);  // made when there is none
std::string current_draft_session_id(const BridgeState& state);
void reset_draft_session(BridgeState& state);

Json draft_challenge_state(const BridgeState& state);
// Whether the player has taken on this training challenge for this role in champion select
bool is_training_challenge_accepted(const BridgeState& state, std::string_view challenge_id, std::string_view role);
std::string draft_challenge_decision(const BridgeState& state);  // "pending" when none was taken
// The new record, or "training_challenge_draft_changed" or "invalid_training_challenge_decision".
Result<Json> set_training_challenge_decision(BridgeState& state, std::string_view session_key,
                                             std::string_view challenge_id, std::string_view decision,
                                             std::string_view role);

// Dropped, with false, when the session that it was computed from isn't the stored one any more.
bool set_mayhem_draft_context(BridgeState& state, const Json& session, Json context);
Json current_mayhem_draft_context(const BridgeState& state);
void preserve_mayhem_ingame_champion(BridgeState& state);  // the game starts: only the chosen champion still counts
Json mayhem_overlay_data(const BridgeState& state);
std::uint64_t request_mayhem_refresh(BridgeState& state);  // the new data revision

}
