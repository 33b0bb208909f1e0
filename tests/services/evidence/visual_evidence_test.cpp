/*
 * Checks when something seen on the screen may still be relied on. A whole record is judged by its
 * availability, frame id and age, an entry in a frame also by the frame it belongs to, and a
 * minimap position by its confidence and coordinates. Times are plain numbers near a fixed now, so
 * each limit is tried on both sides.
 */
#include "services/evidence/visual_evidence.hpp"
#include <gtest/gtest.h>
#include "services/evidence/minimap_evidence.hpp"
#include "support/parsed.hpp"

namespace tarnivel::evidence {
namespace {

TEST(VisualEvidence, CountsWhileItIsFreshAndHasAFrame) {
    constexpr std::uint64_t now = 100'000;
    // A null span leaves freshForMs out, which puts the default limit to the test.
    auto record = [](std::uint64_t observed, const Json& span, std::string_view frame) {
        Json evidence = Json::object({{"availability", Json::object({{"usable", true}})}, {"sourceFrameId", frame}});
        evidence.set("observed_at_ms", observed);
        if (!span.is_null()) evidence.set("freshForMs", span);
        return evidence;
    };
    EXPECT_EQ(fresh_evidence_hp_ratio(record(now, {}, " f1 "), now), "f1");
    // An age of 1200 ms is the last that counts by default. A record may ask for longer, but 3000
    // ms is the most it gets, even with 10,000 in freshForMs.
    EXPECT_TRUE(evidence_hp_ratio_fresh(record(now - 1200, {}, "f"), now));
    EXPECT_FALSE(evidence_hp_ratio_fresh(record(now - 1201, {}, "f"), now));
    EXPECT_TRUE(evidence_hp_ratio_fresh(record(now - 3000, 10'000, "f"), now));
    EXPECT_FALSE(evidence_hp_ratio_fresh(record(now - 3001, 10'000, "f"), now));
    // Observed slightly in the future is accepted up to 250 ms, as clocks may differ.
    EXPECT_TRUE(evidence_hp_ratio_fresh(record(now + 250, {}, "f"), now));
    EXPECT_FALSE(evidence_hp_ratio_fresh(record(now + 251, {}, "f"), now));
    // A span of 0 rules the record out even at age 0.
    EXPECT_FALSE(evidence_hp_ratio_fresh(record(now, 0, "f"), now));
    EXPECT_FALSE(evidence_hp_ratio_fresh(record(now, {}, " "), now));

    Json unusable = record(now, {}, "f");
    // The text "true" isn't the boolean.
    unusable.set("availability", Json::object({{"usable", "true"}}));
    EXPECT_FALSE(evidence_hp_ratio_fresh(unusable, now));
    EXPECT_FALSE(evidence_hp_ratio_fresh({}, now));
}

TEST(VisualEvidence, ThingsInAFrameHaveTheirOwnAge) {
    constexpr std::uint64_t now = 100'000;
    const EvidenceFrame frame{"f1", now, 1200};
    // An entry without details takes those of its frame. It can shorten the frame's 1200 ms but
    // not extend them: at 98000 it is 2000 ms old and refused despite its 5000.
    const std::pair<const char*, bool> cases[] = {
        {"{}", true},
        {R"({"sourceFrameId": "f1", "observedAtMs": 98800})", true},
        {R"({"observedAtMs": 98799})", false},
        {R"({"observedAtMs": 100251})", false},
        {R"({"observed_at_ms": 98000, "freshForMs": 5000})", false},
        {R"({"freshForMs": 0})", false},
        {R"({"source_frame_id": "f0"})", false},
        {R"({"frame_age_ms": 1200.0})", true},
        {R"({"frame_age_ms": 1201})", false},
    };
    for (const auto& [entry, is_fresh] : cases)
        EXPECT_EQ(evidence_entry_is_fresh(parsed(entry), frame, now), is_fresh) << entry;
}

TEST(MinimapEvidence, TrustsOnlyPositionsThatAreSeenAndSure) {
    struct Case {
        const char* entry;
        std::optional<MapPoint> expected;
    };
    // Both coordinates lie from 0 to 14820 inclusive, and confidence is above 0 and at most 1.
    // Bare x and y need their coordinate space named. A malformed game_coord isn't made up for by
    // a good gameCoord, and an invalid mark counts both on the entry and inside the coordinates.
    const Case cases[] = {
        {R"({"confidence": 1.0, "game_coord": {"x": 14820, "y": 0}})", MapPoint{14820, 0}},
        {R"({"confidence": 0.5, "x": 3, "y": 4, "coordinateSpace": "lol_map_0_14820"})", MapPoint{3, 4}},
        {R"({"confidence": 0.5, "x": 3, "y": 4})", {}},
        {R"({"confidence": 0.5, "game_coord": {"x": 14820.5, "y": 0}})", {}},
        {R"({"confidence": 0.5, "game_coord": "3,4", "gameCoord": {"x": 3, "y": 4}})", {}},
        {R"({"confidence": 0.5, "game_coord": {"x": 3, "y": 4, "xyValid": false}})", {}},
        {R"({"confidence": 0.5, "xy_valid": false, "game_coord": {"x": 3, "y": 4}})", {}},
        {R"({"confidence": 0, "game_coord": {"x": 3, "y": 4}})", {}},
        {R"({"confidence": 1.1, "game_coord": {"x": 3, "y": 4}})", {}},
        {R"({"game_coord": {"x": 3, "y": 4}})", {}},
        {R"({"confidence": 1, "estimated": true, "game_coord": {"x": 3, "y": 4}})", {}},
        {R"({"confidence": 1, "appearance_only": true, "game_coord": {"x": 3, "y": 4}})", {}},
    };
    for (const Case& c : cases) EXPECT_EQ(usable_minimap_position(parsed(c.entry)), c.expected) << c.entry;
}

}
}
