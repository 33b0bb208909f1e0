#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "platform/system/graphics_adapters.hpp"

// Which quality of recordings this machine can bear beside the game.
namespace tarnivel::recording {

struct MachineFacts {
    std::uint64_t memory_bytes = 0;
    std::uint64_t logical_cores = 0;
    std::vector<GraphicsAdapter> adapters;
};

struct RecordingRecommendation {
    std::string_view quality;
    std::string_view basis;
    std::string_view reason;
    std::optional<double> memory_gib;
    std::optional<std::uint32_t> logical_cores;
    std::string_view gpu_class;

    Json to_json() const;
};
RecordingRecommendation recommend_quality(const MachineFacts& machine);

RecordingRecommendation recording_recommendation();  // for this machine; it is looked at once

}
