#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// What the icons on the minimap tell about the player's side, even while they cover one another. Both remember the
// frames before.
namespace tarnivel::coach {

struct OverlapPresenceMemory {};
// "ally_overlap_presence_v1"; null when nothing could be told
Json evaluate_status_presence(OverlapPresenceMemory& memory, const Json& snapshot, const Json& visual_evidence,
                              std::string_view game_key, std::uint64_t now_ms);

struct SelfOcclusionMemory {};
// Who hides the player's own icon; null when nobody does.
Json evaluate_status_occlusion(SelfOcclusionMemory& memory, const Json& snapshot, const Json& visual_evidence,
                               std::string_view game_key, std::uint64_t now_ms);

}
