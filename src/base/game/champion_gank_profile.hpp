#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// How champions of each position and rank fare with ganks, over many matches
namespace tarnivel {

enum class GankMetric : std::uint8_t { ally_gank_relative, vulnerability };  // 1 is the average

struct GankProfile {
    std::optional<double> value;  // none with too few games
    std::int64_t sample_games = 0;
};

struct GankThresholds {
    double ally_often_converts = 0, enemy_often_ganked = 0, enemy_rarely_ganked = 0;
};

// Names of champions, positions and ranks are taken in every form in which the game and its documents write them.
class GankStatistics {
public:
    explicit GankStatistics(Json pack);  // one of another version tells nothing

    GankProfile laner(std::string_view champion, std::string_view role, std::string_view rank, GankMetric metric) const;
    // Of a jungler's ganks before the 14th minute the part that goes to the lane ("top", "mid" or "bot"); or, as
    // "beforeFourMinutesShare", the part that comes that early
    GankProfile jungler(std::string_view champion, std::string_view rank, std::string_view share) const;
    std::optional<GankThresholds> thresholds(std::string_view role) const;

private:
    Json pack_;
};

// The same of the statistics that the program comes with
GankProfile champion_gank_profile_summary(std::string_view champion, std::string_view role, std::string_view rank,
                                          GankMetric metric);
GankProfile jungler_lane_share(std::string_view champion, std::string_view rank, std::string_view lane);
std::optional<GankThresholds> gank_status_light_thresholds(std::string_view role);

}
