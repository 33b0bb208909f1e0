/*
 * Turns a machine's memory, logical cores and graphics adapters into a recording quality, with the
 * basis and the reason for it. recommend_quality first sorts the adapters into a class, lets
 * choose pick the quality, and then adds the measured figures to the result.
 * recording_recommendation feeds it the facts of the real machine, once per process, and hands out
 * copies of that first answer.
 */
#include "services/recording/storage/quality_recommendation.hpp"
#include <algorithm>
#include <cmath>
#include <thread>
#include "platform/recorder/recorder_program.hpp"
#include "platform/system/machine.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::uint64_t gib = 1ull << 30;

// More than anybody has is an error of who told it.
constexpr bool is_plausible(std::uint64_t value, std::uint64_t least, std::uint64_t most) {
    return value >= least && value <= most;
}

// A dedicated size of zero or above 512 GiB is no evidence of a card, so such an adapter isn't
// discrete.
bool is_discrete(const GraphicsAdapter& adapter) {
    return !adapter.unified_memory && is_plausible(adapter.dedicated_bytes, 1, 512 * gib);
}

struct Choice {
    std::string_view quality, basis, reason;
};

Choice choose(const MachineFacts& machine, std::string_view gpu_class) {
    const auto [memory, cores, adapters] = machine;
    // Must come before the check for weak machines: hardware_concurrency() may return 0 for "not
    // known", which would otherwise pass for fewer than 4 cores.
    if (!is_plausible(memory, gib, 4096 * gib) || !is_plausible(cores, 1, 1024))
        return {"720p30", "fallback", "hardware_summary_incomplete"};
    if (cores < 4 || memory < 8 * gib) return {"480p20", "hardware", "limited_cpu_or_memory"};
    const bool headroom = std::ranges::any_of(adapters, [](const GraphicsAdapter& adapter) {
        return is_discrete(adapter) && adapter.dedicated_bytes >= 4 * gib;
    });
    // A machine sold with 16 GiB tells a little less.
    if (headroom && memory >= 15 * gib && cores >= 8) return {"1080p60", "hardware", "discrete_gpu_with_headroom"};
    // Also reached with a discrete card when something else falls short: 12 GiB of memory, 8 cores
    // and an 8 GiB card give 720p30.
    if (gpu_class != "unknown") return {"720p30", "hardware", "conservative_balanced_profile"};
    return {"720p30", "fallback", "gpu_capability_unverified"};
}

}

Json RecordingRecommendation::to_json() const {
    Json record =
        Json::object({{"quality", quality}, {"basis", basis}, {"reasonCode", reason}, {"gpuClass", gpu_class}});
    if (memory_gib) record.set("memoryGiB", *memory_gib);
    if (logical_cores) record.set("logicalCores", *logical_cores);
    return record;
}

RecordingRecommendation recommend_quality(const MachineFacts& machine) {
    // One discrete adapter is enough, so a machine with both kinds counts as discrete.
    const std::string_view gpu = std::ranges::any_of(machine.adapters, is_discrete) ? "discrete"
                                 : std::ranges::any_of(machine.adapters, &GraphicsAdapter::unified_memory)
                                     ? "integrated"
                                     : "unknown";
    const Choice choice = choose(machine, gpu);
    RecordingRecommendation recommendation{choice.quality, choice.basis, choice.reason, {}, {}, gpu};
    // Rounded to one decimal: 17,000,000,000 bytes become 15.8. An implausible figure stays empty,
    // and to_json then leaves its key out.
    if (is_plausible(machine.memory_bytes, gib, 4096 * gib))
        recommendation.memory_gib =
            std::round(static_cast<double>(machine.memory_bytes) / static_cast<double>(gib) * 10) / 10;
    if (is_plausible(machine.logical_cores, 1, 1024))
        recommendation.logical_cores = static_cast<std::uint32_t>(machine.logical_cores);
    return recommendation;
}

RecordingRecommendation recording_recommendation() {
    static const RecordingRecommendation recommendation = recommend_quality(
        {physical_memory_bytes(), std::thread::hardware_concurrency(), recorder::installed_graphics_adapters()});
    return recommendation;
}

}
