#pragma once
#include <cstdint>
#include <optional>
#include "base/core/shared_json.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::coach {

// A moment of a finished match, with what the coach knew then. Frames that came from one record share it.
struct ReviewFrame {
    double game_time = 0;                 // seconds
    std::uint64_t observed_at_ms = 0;     // by the clock on the wall; 0 when unknown
    MatchRole role = MatchRole::unknown;  // the player's
    SharedJson snapshot;                  // the game's own data; its time may be a little earlier
    SharedJson client_context;            // whose lane is whose
    SharedJson seen;                      // on the screen; null when nothing was seen just then
};

// None for a record of another kind of match, or one that doesn't say when it was. The row is decoded.
std::optional<ReviewFrame> review_frame_from_row(Json row);

}
