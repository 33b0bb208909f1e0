#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "services/sidecar/runtime_state.hpp"

// A panel of the game can hide the view and still show the map, large and in the middle. Then the minimap's usual
// evidence is of no use, but the portraits on that map are, as far as the sidecar has vouched for them.
namespace tarnivel::sidecar {

// The match as this program knows it at this moment
struct WatchedMatch {
    const Json& context;  // hp_match_context_v1
    std::int64_t game_id = 0;
    std::uint64_t now_ms = 0;
};

// The id of the match while what the sidecar sees can be used for it; else empty.
std::string_view sightings_context_id(const SidecarRuntimeState& state, const WatchedMatch& match);

// The last frame that was accepted, if it names its source; else null.
const Json& last_accepted_frame(const SidecarRuntimeState& state);
// The match that the sidecar took the frame for; null when it took it for none.
const Json& match_of_frame(const Json& frame);
// Whether the frame's map was read there
bool shows_map_in(const Json& frame, const Json& box);
// For how long such a map counts
std::uint64_t map_fresh_for_ms(const SidecarRuntimeState& state);

enum class Placed { allies, allies_and_clear_enemies };

// The portraits of a map of that size that are surely those of the match's players, as entries of the minimap
struct PanelMap {
    const Json& portraits;
    std::uint64_t size = 0, captured_at_ms = 0;
};
Json panel_champion_positions(const Json& match_context, const PanelMap& map, Placed placed);  // null without lists

// How the last frame is known to others: `availability`, `sourceFrameId`, `observedAtMs` and its source
Json degraded_frame_identity(const SidecarRuntimeState& state);

// The same of the last frame, which must be the one that is meant. Null when it can't be trusted.
Json validated_panel_positions(const Json& frame_identity, const SidecarRuntimeState& state, const WatchedMatch& match,
                               Placed placed);

}
