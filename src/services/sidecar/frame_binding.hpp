#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "services/sidecar/match_context.hpp"

// Every frame says which match the sidecar took it for. It only counts when that is the one being played.
namespace tarnivel::sidecar {

struct MatchContextBinding {
    std::optional<NameplateLevelRoster> nameplate_roster;
    Json context;  // null when the sidecar takes none
    bool summoners_rift = false;
    bool practice = false;
};
// The game id is 0 while none is played. The error is a code, such as "match_context_changed".
Result<MatchContextBinding> bind_frame_match_context(const SidecarMatchContextState& state, const Json& frame,
                                                     std::uint64_t now_ms, std::int64_t game_id);

// The id of the hero that the sidecar takes for the local player; nothing when that can't be trusted.
std::optional<std::string> check_self_identity_binding(const Json& frame, std::string_view self_champion,
                                                       std::uint64_t now_ms);

}
