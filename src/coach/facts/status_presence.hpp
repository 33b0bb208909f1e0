#pragma once
#include <cstdint>
#include <string_view>
#include "coach/facts/overlap_projection.hpp"

// Where the champions of the match stand on the minimap. An ally whose icon another ally's covers is still there: he is
// taken along until he is seen again, or can't be there any more.
namespace tarnivel::coach {

// What the frames before have shown
struct OverlapPresenceMemory {
    OverlapTracks tracks;
    PositionsByChampion previous_positions;
    std::string scope_key;  // the game, the player and the minimap's place that all this belongs to
    std::string last_frame_id;
    std::uint64_t last_observed_at_ms = 0;
};

// "ally_overlap_presence_v1". Without anybody on it where the picture can't be used; then the memory is empty, too.
Json evaluate_status_presence(OverlapPresenceMemory& memory, const LiveMatch& match, const Json& visual_evidence,
                              std::string_view game_key, std::uint64_t now_ms);

void reset_overlap_presence_memory(OverlapPresenceMemory& memory);

// How many champions the picture of the game itself shows, whoever they are; null when it doesn't tell.
Json summarize_screen_heroes(const Json& evidence, const evidence::EvidenceFrame& frame, std::uint64_t now_ms);

}
