#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"
#include "coach/facts/minimap_icons.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

using PositionsByChampion = std::map<std::string, Json, std::less<>>;  // icons by their champions' keys

// An ally who was seen, and since then may have gone on under another ally's icon
struct OverlapTrack {
    Json position;  // where he was last seen or taken to be
    std::uint64_t last_measured_at_ms = 0;
    std::optional<std::string> carrier;  // whose icon hides him
};
using OverlapTracks = std::map<std::string, OverlapTrack, std::less<>>;  // by their champions' keys

// One frame, as far as it tells who hides whom
struct OverlapFrame {
    std::span<const LivePlayer> players;
    Team own_team = Team::unknown;
    const PositionsByChampion& positions;           // whoever was seen in it
    const PositionsByChampion& previous_positions;  // and in the one before
    double elapsed_sec = 0;                         // between the two
    evidence::PixelBox minimap;
    const Json& icons;  // all of them, however sure they are
    evidence::EvidenceFrame source;
};

struct OverlapProjection {
    std::vector<Json> positions, allies;  // each ally as an icon, and as a record of his own
};

// Takes every hidden ally along with the icon that hides him. The tracks of those who can't be under one end.
OverlapProjection project_overlap_tracks(OverlapTracks& tracks, const OverlapFrame& frame);

// Whether the player may be somewhere else at once: his champion can, or he has Teleport.
bool ally_may_relocate(const LivePlayer& player);

}
