#include "base/game/champion_gank_profile.hpp"
#include "base/core/missing.hpp"

namespace tarnivel {

GankProfile champion_gank_profile_summary(std::string_view, std::string_view, std::string_view, GankMetric) {
    return missing<"game: gank profiles of champions", GankProfile>();
}

GankProfile jungler_lane_share(std::string_view, std::string_view, std::string_view) {
    return missing<"game: gank profiles of champions", GankProfile>();
}

std::optional<GankThresholds> gank_status_light_thresholds(std::string_view) {
    return missing<"game: gank profiles of champions">();
}

}
