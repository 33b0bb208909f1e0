/*
 * Checks what is remembered from one screen document to the next: how long a zone has looked the
 * same, how a wave's health changes, and where and for how long two waves meet. The first tests
 * keep one state and feed it through see, whose clock moves by the gap given. The contact tests
 * keep no state: the result is written into the document itself, and the frame before is handed in
 * as the second argument.
 */
#include "services/sidecar/observation_memory.hpp"
#include <gtest/gtest.h>
#include "services/sidecar/screen_wave_contact.hpp"
#include "support/parsed.hpp"

namespace tarnivel::sidecar {
namespace {

struct ObservationMemory : testing::Test {
    // Each frame comes with a key of its own.
    void see(const Json& document, std::uint64_t after_ms) {
        // Gaps add up and the time is also the key, so a gap of 0 suits only the first frame;
        // later it would repeat a key.
        now_ms += after_ms;
        update_sidecar_observations(state, document, std::to_string(now_ms), now_ms, 1200);
    }
    SidecarObservationState state;
    std::uint64_t now_ms = 1'750'000'000'000;
};

TEST_F(ObservationMemory, AZoneIsStableAfterASecond) {
    // Only river survives: its code is trimmed, while a centre beyond 1 drops pit and the capital
    // in "Dark" drops bush.
    Json seen = parsed(R"({"minimap": {"box": [10, 20, 210, 220]}, "vision_control": {"enabled": true, "status": "ok",
        "minimap_box_on_screen": [10, 20, 210, 220],
        "key_zones": [{"code": " river ", "center_norm": [0.5, 1], "coverage": 0.4, "status": "dark"},
                      {"code": "pit", "center_norm": [0.5, 1.1], "coverage": 0.4, "status": "dark"},
                      {"code": "bush", "center_norm": [0.5, 1], "coverage": 0.4, "status": "Dark"}]}})");
    const auto is_stable = [&] { return state.vision_zones["zones"][0]["stable"]; };
    see(seen, 0);
    EXPECT_EQ(
        state.vision_zones["zones"],
        parsed(
            R"([{"code": "river", "center_norm": [0.5, 1.0], "coverage": 0.4, "status": "dark", "stable": false}])"));
    see(seen, 999);
    EXPECT_EQ(is_stable(), Json(false));
    // 999 + 1 makes 1000 ms since the zone was first seen, the first moment at which it counts as
    // stable.
    see(seen, 1);
    EXPECT_EQ(is_stable(), Json(true));
    // 1201 is one above the 1200 that see passes on, so the zone has to prove itself anew.
    see(seen, 1201);
    EXPECT_EQ(is_stable(), Json(false)) << "nobody knows what was between";

    // The numbers stay the same and only turn from integers into floating point, which is enough
    // to refuse the frame and drop its zones.
    seen.member("minimap").set("box", parsed("[10.0, 20.0, 210.0, 220.0]"));
    see(seen, 1000);
    EXPECT_EQ(state.vision_zones["qualityAccepted"], Json(false));
    EXPECT_EQ(state.vision_zones["zones"].size(), 0u);
}

// Two of the four count for the middle lane: the enemy at 0.2 is too uncertain, and the last one
// stands in another lane.
Json wave(double ally_health, const char* more = "{}") {
    Json document = changed(parsed(R"({"camera_lane": "mid", "minions": [
        {"lane_region": "mid", "team": "ally", "confidence": 0.9, "lane_meta": {"progress": 0.4}},
        {"lane_region": "mid", "team": "enemy", "confidence": 0.5, "hp_ratio": 0.5},
        {"lane_region": "mid", "team": "enemy", "confidence": 0.2},
        {"lane_region": "top", "team": "enemy", "confidence": 0.9}]})"),
                            more);
    document.member("minions").item(0).set("hp_ratio", ally_health);
    return document;
}

TEST_F(ObservationMemory, AWaveHasATrendAfterTwoSeconds) {
    see(wave(0.9), 0);
    see(wave(0.6), 1000);
    see(wave(0.2), 999);
    EXPECT_EQ(state.lane_wave["lanes"]["mid"]["trend"]["available"], Json(false));
    see(wave(0.25), 1);
    const Json lane = state.lane_wave["lanes"]["mid"];
    EXPECT_EQ(
        lane["ally"],
        parsed(R"({"count": 1, "validHpCount": 1, "lowHpShare": 1.0, "hpRatioSum": 0.25, "progressMedian": 0.4})"));
    // A confidence of 0.5 is enough to count the enemy, but not to believe its health.
    EXPECT_EQ(
        lane["enemy"],
        parsed(R"({"count": 1, "validHpCount": 0, "lowHpShare": null, "hpRatioSum": null, "progressMedian": null})"));
    EXPECT_EQ(lane["trend"]["available"], Json(true));
    // The change runs from the oldest sample to the newest, 2000 ms later, and passes over the 0.6
    // and 0.2 between them.
    EXPECT_DOUBLE_EQ(lane["trend"]["allyHpRatioSumDelta"].as_f64().value(), 0.25 - 0.9);

    // An ambiguous view empties the samples and does not leave one of its own.
    see(wave(0.2, R"({"camera_view": {"semantic": {"ambiguous": true}}})"), 100);
    EXPECT_EQ(state.lane_wave["lanes"]["mid"]["trend"]["sampleCount"], Json(0));
    see(wave(0.2, R"({"camera_lane": "Mid"})"), 100);
    EXPECT_TRUE(state.lane_wave.is_null());
}

// Minions on the middle lane, each "ally" or "enemy", at a place from 0 to 1 along it
Json fight(std::initializer_list<std::pair<const char*, double>> minions, double health = 1) {
    Json document = parsed(R"({"camera_lane": "mid", "degraded": false, "capturedAtMs": 10000,
        "matchContext": {"gameId": "7", "contextId": "c"}, "minimap": {"box": [0, 0, 262, 262]},
        "minimap_waves": {"available": true, "by_side": {"blue": {"mid": {}}, "red": {"mid": {}}}}})");
    // The place becomes a pixel within the 262 by 262 box: 0.4 gives about (120.7, 142.9), and y
    // falls as the place grows.
    for (const auto& [team, place] : minions)
        document.member("minions").push(
            Json::object({{"lane_region", "mid"},
                          {"confidence", 0.9},
                          {"team_confidence", 0.9},
                          {"team", team},
                          {"hp_ratio", health},
                          {"minimap_point", Json::array({(3651 + 7483 * place + 946.753) * 0.015907,
                                                         (15681.775 - 3696 - 7511 * place) * 0.015907})}}));
    return document;
}

TEST(ScreenWaveContact, FindsTheFight) {
    // 10602 is the length of the way (7483, 7511) that fight covers from place 0 to 1, so this is
    // about 0.0236.
    constexpr double near = 250 / 10602.0;  // as far apart as 250 units on the lane
    const auto place_of = [](Json document) {
        update_screen_mid_contact(document, {});
        return std::as_const(document)["screenMidContactBlueProgress"].as_f64();
    };
    EXPECT_FALSE(place_of(fight({{"ally", 0.4}, {"enemy", 0.4 + near}}))) << "they only pass each other";
    EXPECT_NEAR(place_of(fight({{"ally", 0.4}, {"enemy", 0.4 + near}}, 0.6)).value_or(0), 0.4 + near / 2, 1e-3);
    EXPECT_FALSE(place_of(fight({{"ally", 0.4}, {"enemy", 0.5}}, 0.6))) << "too far apart";
    EXPECT_FALSE(place_of(fight({{"ally", 0.3}, {"enemy", 0.3}, {"ally", 0.6}, {"enemy", 0.6}}))) << "two fights";
}

TEST(ScreenWaveContact, CountsForHowLongAWaveIsHeld) {
    const auto held_after = [](std::uint64_t gap_ms, const char* changes = "{}") {
        const auto at = [&](std::uint64_t time_ms, const char* more) {
            Json document = changed(fight({{"ally", 0.4}, {"enemy", 0.41}}, 0.6), more);
            document.member("minimap_waves")
                .member("by_side")
                .member("blue")
                .set("mid", parsed(R"({"source": "dots", "ally_front": 0.4, "ally_dots": 3})"));
            document.set("capturedAtMs", time_ms);
            return document;
        };
        Json first = at(10'000, "{}"), second = at(10'000 + gap_ms, changes);
        update_screen_mid_contact(first, {});
        // The first document must have its own result before it is passed on, as it is the only
        // memory the second one gets.
        update_screen_mid_contact(second, first);
        return std::as_const(second)["screenMidContactHeldMs"];
    };
    EXPECT_EQ(held_after(500), parsed(R"({"blue": 500})"));
    // After too long a gap the wave is still held, but the count starts again at 0; another match
    // does the same.
    EXPECT_EQ(held_after(751), parsed(R"({"blue": 0})"));
    EXPECT_EQ(held_after(500, R"({"matchContext": {"gameId": "8", "contextId": "c"}})"), parsed(R"({"blue": 0})"));
    EXPECT_EQ(held_after(500, R"({"camera_lane": "top"})"), Json());
}

}
}
