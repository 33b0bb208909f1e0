#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What several frames tell together: for how long a part of the minimap has been dark, and how the waves of the lane
// that the camera looks at develop.
namespace tarnivel::sidecar {

struct ZoneTrack {
    std::string status;
    Json centre;
    std::uint64_t first_seen_ms = 0, count = 0;
};

struct LaneWaveSample {
    Json minimap_box;
    Json lane_summary;
    std::uint64_t at_ms = 0;
    std::string observation_key;
    std::string camera_lane;
    std::optional<std::pair<double, double>> centre;  // of the camera on the minimap
};

struct SidecarObservationState {
    Json vision_zones;  // vision_zones_observation_v1; null while there is none
    Json lane_wave;     // lane_wave_observation_v1; the same

    // What the next frame is compared with
    std::optional<Json> source_identity;
    std::string last_observation_key;
    std::optional<std::uint64_t> last_zones_ms;
    Json last_crop;
    std::map<std::string, ZoneTrack, std::less<>> zone_tracks;
    std::deque<LaneWaveSample> lane_wave_history;  // oldest first
};

// Takes in a frame that was accepted and isn't degraded.
void update_sidecar_observations(SidecarObservationState& state, const Json& document, std::string_view observation_key,
                                 std::uint64_t now_ms, std::uint64_t fresh_for_ms);
inline void reset_sidecar_observations(SidecarObservationState& state) { state = {}; }
void clear_lane_wave_history(SidecarObservationState& state);

}
