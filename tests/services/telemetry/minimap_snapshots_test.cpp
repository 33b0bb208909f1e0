/*
 * Checks two gates for small map pictures: whether a PNG is plain and has the stated size, and
 * whether a list of snapshots fits one recording. Both tests start from input that is accepted and
 * change one thing at a time, so a refusal points to that change. The pictures come from MadePng;
 * snapshot() adds metadata that agrees with the picture's bytes, and check_minimap_snapshots holds
 * it against the time from began to ended.
 */
#include "services/telemetry/package/minimap_snapshots.hpp"
#include <gtest/gtest.h>
#include "base/core/text.hpp"
#include "made_png.hpp"
#include "services/telemetry/calibration/minimap_png.hpp"
#include "support/parsed.hpp"

namespace tarnivel::telemetry {
namespace {

TEST(MinimapPng, IsSmallAndPlain) {
    struct Case {
        const char* name;
        std::string png;
        // A case that gives no more than a name and a picture expects a refusal at 200 by 200.
        bool is_valid = false;
        std::size_t width = 200, height = 200;
    };
    const std::string usual = test::MadePng().text();
    std::string damaged = usual;
    damaged[usual.size() / 2] ^= 1;
    // 512 / 466 is about 1.099 and 512 / 465 about 1.101, so these two cases lie on either side of
    // a ratio of 1.1. PNG defines the filters 0 to 4, which makes 5 the first unknown one.
    const Case cases[] = {
        {"three colours", usual, true},
        {"four", test::MadePng{.colours = 6}.text(), true},
        {"another size", usual, false, 201, 200},
        {"the largest", test::MadePng{.width = 512, .height = 466}.text(), true, 512, 466},
        {"too long", test::MadePng{.width = 512, .height = 465}.text(), false, 512, 465},
        {"too small", test::MadePng{.width = 119, .height = 119}.text(), false, 119, 119},
        {"sixteen bits", test::MadePng{.depth = 16}.text()},
        {"grey", test::MadePng{.colours = 0}.text()},
        {"interlaced", test::MadePng{.interlaced = 1}.text()},
        {"an unknown filter", test::MadePng{.filter = 5}.text()},
        {"a text in it", test::MadePng{.before_data = test::png_chunk("tEXt", "hidden")}.text()},
        {"a text behind it", test::MadePng{.after_data = test::png_chunk("tEXt", "hidden")}.text()},
        {"more points", test::MadePng{.more_data = "x"}.text()},
        {"bytes behind it", usual + "x"},
        {"cut", usual.substr(0, usual.size() - 1)},
        {"damaged", damaged},
        {"nothing", ""},
    };
    for (const Case& c : cases) EXPECT_EQ(valid_minimap_png(c.png, c.width, c.height), c.is_valid) << c.name;
}

constexpr std::uint64_t began = 1000, ended = 900'000;

// The capture begins 5000 ms before the acceptance, so 6000 is the earliest acceptance that fits a
// recording begun at 1000.
MinimapSnapshot snapshot(std::size_t place, std::uint64_t accepted_at) {
    const std::string png = test::MadePng().text(), id = "sc-" + std::string(64, 'a');
    return {png, Json::object({{"entry", fmt::format("minimap_{:02}.png", place)},
                               {"reason", place == 1 ? "baseline" : "self_position_unresolved"},
                               {"mediaType", "image/png"},
                               {"sizeBytes", png.size()},
                               {"sha256", sha256_hex(png)},
                               {"width", 200},
                               {"height", 200},
                               {"contextId", id},
                               {"sourceInstanceId", id},
                               {"sourceGeneration", 1},
                               {"observationSeq", 2},
                               {"sourceFrameId", 3},
                               {"captureStartedAtMs", accepted_at - 5000},
                               {"capturedAtMs", accepted_at - 100},
                               {"sourcePublishedAtMs", accepted_at},
                               {"acceptedAtUnixMs", accepted_at}})};
}

TEST(MinimapSnapshots, BelongToOneRecording) {
    const auto accepts = [](const std::vector<MinimapSnapshot>& snapshots) {
        return check_minimap_snapshots(snapshots, began, ended).has_value();
    };
    EXPECT_TRUE(accepts({}));
    // 45,000 ms between two acceptances are enough; 44,999 are not.
    EXPECT_TRUE(accepts({snapshot(1, 6000), snapshot(2, 51'000)}));
    EXPECT_FALSE(accepts({snapshot(1, 6000), snapshot(2, 50'999)}));
    EXPECT_FALSE(accepts({snapshot(1, 5999)})) << "begun before the recording";
    EXPECT_FALSE(accepts({snapshot(1, ended + 1)}));
    EXPECT_FALSE(accepts({snapshot(2, 6000)}));
    std::vector<MinimapSnapshot> many;
    // The ninth is accepted at 450,000, well before ended, so it is the number of snapshots that
    // is refused; eight pass.
    for (std::size_t place = 1; place <= 9; ++place) many.push_back(snapshot(place, place * 50'000));
    EXPECT_FALSE(accepts(many));
    many.pop_back();
    EXPECT_TRUE(accepts(many));

    // Unchanged, this snapshot begins at 6000 and is accepted at 11,000. A start at 5999 puts 5001
    // ms between the two. 1 << 53 is one more than the largest integer that a double holds without
    // doubt, and "9000" would fit as a number but is a text.
    const std::pair<const char*, Json> changes[] = {{"captureStartedAtMs", 5999},
                                                    {"sha256", ascii_upper(sha256_hex(test::MadePng().text()))},
                                                    {"sizeBytes", 1},
                                                    {"reason", Json()},
                                                    {"more", 1},
                                                    {"contextId", "sc-" + std::string(63, 'a')},
                                                    {"observationSeq", 1ull << 53},
                                                    {"width", 1ull << 33},
                                                    {"capturedAtMs", "9000"}};
    for (const auto& [key, value] : changes) {
        MinimapSnapshot changed = snapshot(1, 11'000);
        changed.metadata.set(key, value);
        EXPECT_FALSE(accepts({changed})) << key;
    }
}

}
}
