#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Which side pushes a lane, by the minions on the screen
namespace tarnivel::sidecar {

struct LanePressureSample {
    std::optional<double> ally_progress_avg, enemy_progress_avg;
    std::string pressure_state;
    double confidence = 0;
    std::int64_t pressure_score = 0;
};

struct LanePressureEntry {
    std::map<std::string, LanePressureSample, std::less<>> samples;  // by lane
    std::uint64_t recorded_at_ms = 0;
    std::string key;  // of the frame
};

struct LanePressureWindow {
    std::deque<LanePressureEntry> entries;  // oldest first
    std::optional<std::string> last_key;
};

// By lane; null when the frame shows no minions.
Json sidecar_lane_pressure(const Json& observation, std::optional<std::uint64_t> captured_at_ms, std::uint64_t now_ms);
void record_lane_pressure_sample(LanePressureWindow& window, std::uint64_t now_ms, std::string_view frame_key,
                                 const Json& lane_pressure);
// "lane_pressure_rolling_stats_v1": how the lanes stood in the last half minute; null when nobody could tell
Json lane_priority_summary(const LanePressureWindow& window, std::uint64_t now_ms);

}
