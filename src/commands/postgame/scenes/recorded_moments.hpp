#pragma once
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>
#include "commands/postgame/scenes/scene_metadata.hpp"

// Of the moments that a recording has marked, those that become scenes of a review.
namespace tarnivel::commands {

struct RecordedMoment {
    const Json* entry = nullptr;
    std::size_t position = 0;
    double time = 0;
    SceneMetadata metadata;
};

// In order of time. The index must outlast them.
std::vector<RecordedMoment> choose_recorded_moments(const SceneContext& context, const Json& scene_index);

// The best scene first
using SceneRank = std::tuple<std::int64_t, bool, double, double>;
SceneRank rank_of(const SceneMetadata& metadata, const Json& scene, double time);

// Tells whether the same objective was there just before.
class SeenObjectives {
public:
    bool repeats(const Json& fields, double time);  // as they stand in the scene's record

private:
    std::vector<std::pair<std::string, double>> seen_;
};

}
