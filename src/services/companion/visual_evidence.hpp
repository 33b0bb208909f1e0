#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "services/companion/presence_state.hpp"

// What the program sees of the game at this moment, gathered for the companion: only what others have made of their
// pictures, and never for the progress of tasks. What isn't such a record is left out.
namespace tarnivel::companion {

// The game that was there when something was seen
struct GameInView {
    std::string key;  // empty without a game
    std::optional<std::uint32_t> process_id;
    std::optional<std::uint64_t> first_seen_at_ms;
    bool operator==(const GameInView&) const = default;
};
GameInView game_in_view(const PresenceState& presence);

// The game before the records were gathered, and after it
struct EvidenceContext {
    GameInView before, after;
    std::uint64_t presence_updated_at_ms = 0;
};

// Of records as "tarnivel_visual_evidence_v1". One source that can be used is enough.
Json build_visual_evidence_snapshot(std::uint64_t now_ms, const EvidenceContext& context, Json::Items records);

// How well the sources work, of records as "tarnivel_visual_evidence_source_health_v1". One that is impaired tells.
Json build_visual_evidence_health_snapshot(std::uint64_t now_ms, const Json::Items& records);

// Such a record of what a source has seen; null when that can't be read.
Json source_health_from_visual_evidence(const Json& evidence, std::uint64_t now_ms);

}
