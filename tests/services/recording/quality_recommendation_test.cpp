/*
 * Pins which recording quality is advised for a machine's memory, processor cores and graphics
 * adapters. A table sets made-up machines against the four words expected of each; after it come
 * the JSON form and the facts told by the machine that runs the test.
 */
#include "services/recording/storage/quality_recommendation.hpp"
#include <gtest/gtest.h>

namespace tarnivel::recording {
namespace {

TEST(QualityRecommendation, FollowsTheWeakestPart) {
    // This is about 15.85 GiB, less than a full 16, and still enough for 1080p60 with eight cores.
    constexpr std::uint64_t gib = 1ull << 30, told_16 = 17'014'718'464;
    const GraphicsAdapter strong{8 * gib, false}, weak{2 * gib, false}, integrated{gib, true},
        absurd{1024 * gib, false};
    // One byte under 8 GiB brings the advice down to 480p20 even beside a strong adapter, and so
    // do two cores with plenty of memory.
    const std::pair<MachineFacts, const char*> cases[] = {
        {{told_16, 8, {integrated, strong}}, "1080p60 hardware discrete_gpu_with_headroom discrete"},
        {{told_16, 6, {strong}}, "720p30 hardware conservative_balanced_profile discrete"},
        {{32 * gib, 16, {weak}}, "720p30 hardware conservative_balanced_profile discrete"},
        {{32 * gib, 16, {integrated}}, "720p30 hardware conservative_balanced_profile integrated"},
        {{8 * gib - 1, 4, {strong}}, "480p20 hardware limited_cpu_or_memory discrete"},
        {{16 * gib, 2, {}}, "480p20 hardware limited_cpu_or_memory unknown"},
        {{16 * gib, 8, {absurd}}, "720p30 fallback gpu_capability_unverified unknown"},
        {{0, 12, {strong}}, "720p30 fallback hardware_summary_incomplete discrete"}};
    for (const auto& [machine, expected] : cases) {
        const RecordingRecommendation found = recommend_quality(machine);
        EXPECT_EQ(fmt::format("{} {} {} {}", found.quality, found.basis, found.reason, found.gpu_class), expected);
    }
    EXPECT_EQ(recommend_quality({told_16, 8, {}}).to_json()["memoryGiB"], 15.8);
    // Zero means that the memory isn't known, so the JSON leaves it out rather than telling 0.
    const Json unknown_memory = recommend_quality({0, 12, {}}).to_json();
    EXPECT_FALSE(unknown_memory.contains("memoryGiB"));
    EXPECT_EQ(unknown_memory["logicalCores"], 12);
}

TEST(QualityRecommendation, KnowsThisMachine) {
    const Json told = recording_recommendation().to_json();
    EXPECT_TRUE(told.contains("memoryGiB") && told.contains("logicalCores")) << told.to_text();
}

}
}
