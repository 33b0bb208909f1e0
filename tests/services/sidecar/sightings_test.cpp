/*
 * Checks when champion positions may be taken from what the sidecar saw, and when they must be
 * withheld. A scene holds the match, a frame and a look at the minimap; StateIn loads the last two
 * into a runtime state, and seen_in asks that state for sightings of the match. Positions come
 * either from the separate look, tied to the frame by its source, generation and sequence number,
 * or from a degraded frame whose panel shows a map and carries a receipt. Most refusals are tested
 * by changing a single value in a scene that is otherwise accepted.
 */
#include "services/sidecar/sightings.hpp"
#include <gtest/gtest.h>
#include "services/evidence/minimap_receipt.hpp"
#include "services/sidecar/minimap_waves.hpp"
#include "support/parsed.hpp"

// Enemies on the minimap, and allies on the map that a panel of the game shows: one scene in which all is well, and
// what may not be otherwise.
namespace tarnivel::sidecar {
namespace {

constexpr std::uint64_t now = 1'000'000;

// The match of Vi against Lee Sin, a frame of it, and a look at the minimap just after
Json scene() {
    // The times must keep their order: the frame is captured at 999400 and published at 999450,
    // the look starts at 999500, is captured at 999550 and published at 999600, all before now.
    // The ids of match and source appear in several places and have to agree, as do x and y with
    // those in game_coord. Many cases below miss a limit by one, so a change to these numbers
    // calls for a change there.
    return parsed(R"({
        "match": {"active": true, "gameId": "7001", "contextId": "c", "observedAtMs": 999000,
                  "deadAllyChampionKeys": [],
                  "champions": [{"championKey": "vi", "team": "ally"}, {"championKey": "leesin", "team": "enemy"}]},
        "frame": {"frame_id": 41, "sourceInstanceId": "a", "sourceGeneration": 1, "observationSeq": 7,
                  "captureStartedAtMs": 999380, "capturedAtMs": 999400, "sourcePublishedAtMs": 999450,
                  "degraded": false, "matchContextId": "c",
                  "matchContext": {"status": "active", "schemaVersion": "hp_match_context_v1",
                                   "contextId": "c", "gameId": "7001"},
                  "minimap": {"enabled": true, "error": null, "box": [10, 20, 210, 220]}},
        "sighting": {"schemaVersion": "minimap_sighting_v1", "gameId": "7001", "matchContextId": "c",
                     "sourceInstanceId": "a", "sourceGeneration": 1, "observationSeq": 7,
                     "captureStartedAtMs": 999500, "capturedAtMs": 999550, "sourcePublishedAtMs": 999600,
                     "verifiedForeground": true, "geometryVerified": true, "mapVisible": true,
                     "box": [10, 20, 210, 220],
                     "rows": [{"champion": "leesin", "clearPortrait": true, "confidence": 0.4,
                               "detectionConfidence": 0.35, "positionRecovery": null, "matchContextId": "c",
                               "classificationScope": "match_roster", "appearanceOnly": false,
                               "identityAmbiguous": false, "minimap_point": [0, 199.9], "xy_valid": true,
                               "x": 9000, "y": 5000, "game_coord": {"x": 9000, "y": 5000, "xy_valid": true}}]}
    })");
}

// The same match while a panel with a map covers the view; Vi and Lee Sin are on it.
Json panel_scene() {
    Json panel = scene();
    Json& frame = panel.member("frame");
    // A copy, taken before the look is cleared at the end.
    Json portraits = panel["sighting"]["rows"];
    // Vi's portrait is marked as not clear and counts on this path nonetheless, whereas Lee Sin is
    // dropped from the minimap once clearPortrait is missing.
    portraits.push(changed(portraits[0], R"({"champion": "vi", "clearPortrait": false})"));
    frame = changed(frame, R"({
        "degraded": true, "warnings": ["main_view_blocked_by_ui_panel"],
        "debug": {"ui_panel": {"checked": true, "blocked": true}},
        "minimapPositionReceipt": {"schemaVersion": "minimap_position_receipt_v1",
                                   "reason": "central_panel_map_visible", "verified": true,
                                   "verifiedForeground": true, "geometryVerified": true, "sourceFrameId": 41,
                                   "capturedAtMs": 999400, "gameId": "7001", "matchContextId": "c",
                                   "box": [10, 20, 210, 220]},
        "panel_minimap_waves": {"available": true, "schema_version": "minimap_waves_v1",
                                "frame_scope": "verified_panel_minimap", "source_frame_id": "41",
                                "by_side": {"blue": {"top": {}, "mid": {}, "bot": {}},
                                            "red": {"top": {}, "mid": {}, "bot": {}}}}
    })");
    frame.set("minimap_champions", std::move(portraits));
    // Without a look, the frame's own receipt is the only thing that can vouch for positions.
    panel.set("sighting", Json());
    return panel;
}

// The sidecar that has taken in the scene's frame 500 milliseconds ago, and its look at the minimap at this moment
struct StateIn : SidecarRuntimeState {
    explicit StateIn(const Json& scene, std::uint64_t at_ms = now) : SidecarRuntimeState("own") {
        status = "running";
        wanted = true;
        capture_target_status = "ready";
        fresh_for_ms = 3000;
        raw_frame = scene["frame"];
        raw_frame_at_ms = now - 500;
        // The time must equal raw_frame_at_ms: a difference of one millisecond is among the faults
        // that make the sightings go away.
        freshness.accept_observation(raw_frame, now - 500, freshness.generation());
        // A missing value counts as not degraded here, so when a case takes /frame/degraded away,
        // the refusal does not come from this flag.
        visual_quality_degraded = raw_frame["degraded"].as_bool() == true;
        // The result is ignored, so a scene with a bad look still gives a state, and the tests see
        // the refusal as null sightings.
        accept_minimap_sighting(*this, scene["sighting"], at_ms);
    }
};

Json seen_in(const Json& scene, std::uint64_t at_ms = now) {
    // at_ms is both the moment the look is taken in and the moment of asking; the frame still
    // arrives at now - 500.
    return panel_sightings_from_observation(StateIn(scene, at_ms), {scene["match"], 7001, at_ms});
}

struct Spoiled {
    const char* place;
    Json value;  // null takes it away
};

void expect_nobody_seen(const Json& scene, std::initializer_list<Spoiled> faults) {
    // The untouched scene must be accepted first, or each fault below would pass for a reason that
    // has nothing to do with it. A failure here leaves only this helper, not the test that called
    // it.
    ASSERT_FALSE(seen_in(scene).is_null());
    // Each fault is put into the good scene by itself, so no fault can hide behind another.
    for (const auto& [place, value] : faults)
        EXPECT_TRUE(seen_in(changed_at(scene, place, value)).is_null()) << place << " " << value.to_text();
}

TEST(Sightings, ShowAnEnemyOnTheMinimap) {
    const Json seen = seen_in(scene());
    const Json& enemy = seen["minimap_positions"][0];
    // The positions are taken out so that all the rest can be compared as a whole. The time and
    // the frame id come from the capture of the look, 999550, and not from that of the frame,
    // 999400.
    EXPECT_EQ(changed(seen, R"({"minimap_positions": null})"),
              parsed(R"({"availability": {"usable": true}, "sourceFrameId": "map-999550", "observedAtMs": 999550,
                         "freshForMs": 1500, "gameId": "7001", "matchContextId": "c", "sourceInstanceId": "a",
                         "sourceGeneration": 1})"));
    // The row names no team; "enemy" comes from the match's list of champions.
    EXPECT_EQ(Json::array({enemy["champion"], enemy["team"], enemy["x"], enemy["y"]}),
              parsed(R"(["leesin", "enemy", 9000, 5000])"));
}

TEST(Sightings, CountOnlyWhenEverythingAgrees) {
    const Json later = now + 1, other = "other", small = parsed("[0, 0, 79, 79]");
    // Some cases are about order in time: 999501 is one past the moment the state received the
    // frame, a look cannot start after its capture or be published before it, and now + 1 lies in
    // the future. Others are about the kind of a value: 1.0 does not pass for the generation 1,
    // nor "true" for true.
    expect_nobody_seen(scene(), {{"/match/active", {}},
                                 {"/match/gameId", "7002"},
                                 {"/match/contextId", other},
                                 {"/match/contextId", {}},
                                 {"/frame/degraded", {}},
                                 {"/frame/captureIsReplay", true},
                                 {"/frame/sourceMode", "replay"},
                                 {"/frame/matchContext/status", other},
                                 {"/frame/matchContext/schemaVersion", {}},
                                 {"/frame/matchContext/contextId", other},
                                 {"/frame/matchContext/gameId", "7002"},
                                 {"/frame/minimap/enabled", {}},
                                 {"/frame/minimap/error", other},
                                 {"/frame/minimap/box", small},
                                 {"/frame/sourcePublishedAtMs", 999501},
                                 {"/frame/sourcePublishedAtMs", {}},
                                 {"/sighting/schemaVersion", {}},
                                 {"/sighting/gameId", "7002"},
                                 {"/sighting/sourceInstanceId", other},
                                 {"/sighting/sourceGeneration", 1.0},
                                 {"/sighting/observationSeq", 6},
                                 {"/sighting/matchContextId", other},
                                 {"/sighting/verifiedForeground", {}},
                                 {"/sighting/geometryVerified", "true"},
                                 {"/sighting/mapVisible", false},
                                 {"/sighting/box", small},
                                 {"/sighting/captureStartedAtMs", 999551},
                                 {"/sighting/sourcePublishedAtMs", 999549},
                                 {"/sighting/sourcePublishedAtMs", later},
                                 {"/sighting/rows", {}}});

    // The small box is put into both the frame and the look, so they agree and only the size of 79
    // by 79 can be the reason to refuse.
    Json small_map = changed_at(scene(), "/frame/minimap/box", small);
    EXPECT_TRUE(seen_in(changed_at(small_map, "/sighting/box", small)).is_null());
    // The 1500 ms of freshForMs run from the capture of the look and include their last
    // millisecond. The frame is 1550 ms old by then, well within the 3000 that StateIn allows.
    EXPECT_FALSE(seen_in(scene(), 999'550 + 1500).is_null());
    EXPECT_TRUE(seen_in(scene(), 999'550 + 1501).is_null());
}

TEST(Sightings, NeedASidecarThatSees) {
    const Json match = scene()["match"];
    // Two of these set the frame apart from the one that freshness accepted, by its time of
    // arrival or by its number. The last allows 449 ms, one less than the age of the look, which
    // is 450 at now.
    const std::function<void(SidecarRuntimeState&)> faults[] = {
        [](auto& state) { state.wanted = false; },
        [](auto& state) { state.status = "starting"; },
        [](auto& state) { state.visual_source_unavailable = true; },
        [](auto& state) { state.last_error = "e"; },
        [](auto& state) { state.resumed_at_ms = 1; },
        [](auto& state) { state.capture_target_status = "pending"; },
        [](auto& state) { state.raw_frame_at_ms = now - 501; },
        [](auto& state) { state.raw_frame.set("observationSeq", 8); },
        [](auto& state) { state.fresh_for_ms = 449; },
    };
    for (std::size_t i = 0; i < std::size(faults); ++i) {
        // A new state for each round, since a fault stays in the state it was applied to.
        StateIn state(scene());
        faults[i](state);
        EXPECT_TRUE(panel_sightings_from_observation(state, {match, 7001, now}).is_null()) << i;
    }
}

TEST(Sightings, OnlyANewerLookReplacesTheLast) {
    StateIn state(scene());
    const Json look = scene()["sighting"];
    // StateIn has taken in this very look already, so an equal capture time is refused just like
    // an older one.
    EXPECT_FALSE(accept_minimap_sighting(state, look, now));
    EXPECT_FALSE(accept_minimap_sighting(state, changed(look, R"({"capturedAtMs": 999549})"), now));
    EXPECT_TRUE(accept_minimap_sighting(state, changed(look, R"({"capturedAtMs": 999551})"), now));
    EXPECT_EQ(state.minimap_sighting["capturedAtMs"], Json(999551));
}

TEST(Sightings, HoldWhileTheSameSidecarWatchesTheSameMatch) {
    const Json match = scene()["match"], seen = seen_in(scene());
    StateIn state(scene());
    // Sightings made from one state are held against another that was filled from the same scene:
    // what counts is that the ids agree, not which object they came from.
    EXPECT_TRUE(sightings_still_hold(seen, state, {match, 7001, 999'550 + 1500}));
    EXPECT_FALSE(sightings_still_hold(seen, state, {match, 7001, 999'550 + 1501}));
    const Json other = changed(match, R"({"contextId": "d"})");
    EXPECT_FALSE(sightings_still_hold(seen, state, {other, 7001, now}));
    // Changes the state for good and therefore comes last.
    state.raw_frame.set("sourceGeneration", 2);
    EXPECT_FALSE(sightings_still_hold(seen, state, {match, 7001, now}));
}

TEST(PanelPositions, NeedAPortraitThatIsSurelyTheirs) {
    const auto at = [](const char* member) { return "/sighting/rows/0/" + std::string(member); };
    struct Case {
        const char* member;
        Json value;
    };
    // The confidences lie just below the 0.4 and 0.35 that the scene gets through with. A point
    // must lie inside the box, which is 200 wide: 199.9 is accepted and 200 is not. "vi2" is not
    // in the match, 9000.0 is not an integer, and the y in game_coord no longer equals the row's
    // 5000.
    const Case faults[] = {
        {"champion", "vi2"},
        {"clearPortrait", {}},
        {"confidence", 0.39},
        {"detectionConfidence", 0.34},
        {"positionRecovery", "window_box"},
        {"transformContextPresent", true},
        {"matchContextId", "d"},
        {"classificationScope", "all"},
        {"appearanceOnly", {}},
        {"identityAmbiguous", {}},
        {"minimap_point", parsed("[200, 1]")},
        {"minimap_point", parsed("[1]")},
        {"xy_valid", {}},
        {"game_coord/xy_valid", {}},
        {"x", 9000.0},
        {"game_coord/y", 14821},
    };
    for (const auto& [member, value] : faults)
        EXPECT_TRUE(seen_in(changed_at(scene(), at(member), value)).is_null()) << member << " " << value.to_text();

    Json twice = scene();
    // Neither of the two is kept, as nothing tells which one is right.
    twice.member("sighting").member("rows").push(twice["sighting"]["rows"][0]);
    EXPECT_TRUE(seen_in(twice).is_null()) << "two of one champion";
}

TEST(PanelPositions, AreThoseOfAFrameThatOnlyAPanelCovers) {
    // Both portraits count here, and the time is that of the frame's capture.
    const Json seen = seen_in(panel_scene());
    EXPECT_EQ(seen["observedAtMs"], Json(999400));
    EXPECT_EQ(seen["minimap_positions"].size(), 2u);
    const Json other = "other", none;
    // The panel has to be the only warning: one more beside it, or another in its place, refuses
    // the frame. The kind of each id matters as well: the frame's number must be a number both in
    // the frame and in the receipt, while the receipt's gameId must be text. The receipt's box may
    // not differ by even one pixel.
    expect_nobody_seen(panel_scene(), {{"/frame/sourceMode", "replay"},
                                       {"/frame/captureIsReplay", true},
                                       {"/frame/debug/ui_panel/checked", none},
                                       {"/frame/debug/ui_panel/blocked", none},
                                       {"/frame/warnings", parsed(R"(["main_view_blocked_by_ui_panel", "dark"])")},
                                       {"/frame/warnings", parsed(R"(["dark"])")},
                                       {"/frame/frame_id", "41"},
                                       {"/frame/sourcePublishedAtMs", 999399},
                                       {"/frame/sourcePublishedAtMs", 999501},
                                       {"/frame/minimap/enabled", none},
                                       {"/frame/minimap/error", other},
                                       {"/frame/minimap/box", none},
                                       {"/frame/matchContext/status", none},
                                       {"/frame/matchContext/gameId", other},
                                       {"/frame/matchContextId", other},
                                       {"/frame/minimapPositionReceipt/schemaVersion", none},
                                       {"/frame/minimapPositionReceipt/reason", other},
                                       {"/frame/minimapPositionReceipt/verified", none},
                                       {"/frame/minimapPositionReceipt/verifiedForeground", none},
                                       {"/frame/minimapPositionReceipt/geometryVerified", none},
                                       {"/frame/minimapPositionReceipt/sourceFrameId", "41"},
                                       {"/frame/minimapPositionReceipt/capturedAtMs", 999401},
                                       {"/frame/minimapPositionReceipt/gameId", 7001},
                                       {"/frame/minimapPositionReceipt/matchContextId", other},
                                       {"/frame/minimapPositionReceipt/box", parsed("[10, 20, 210, 219]")},
                                       {"/match/contextId", other}});
    // The same limit of 1500 ms as for a look, here counted from the capture of the frame.
    EXPECT_FALSE(seen_in(panel_scene(), 999'400 + 1500).is_null());
    EXPECT_TRUE(seen_in(panel_scene(), 999'400 + 1501).is_null());
}

// The record of the panel's frame once the map was read; what it tells of waves and positions
Json filled_record(const Json& scene) {
    const StateIn state(scene);
    Json record = degraded_frame_identity(state);
    record.member("availability").set("usable", false);
    // Adds to the record in place, so the tests can tell what was filled in from what was left
    // out.
    panel_minimap_waves(record, state, {scene["match"], 7001, now});
    return record;
}

TEST(PanelPositions, OfAlliesGoIntoTheFramesRecord) {
    const Json record = filled_record(panel_scene());
    // Of the two on the panel only the ally goes in; Lee Sin, an enemy, is left out.
    EXPECT_EQ(record["minimap_positions"].size(), 1u);
    EXPECT_EQ(record["minimap_positions"][0]["champion"], Json("vi"));
    EXPECT_EQ(record["minimap_champions"], record["minimap_positions"]);
    // Counted from the capture at 999400 to now, not from the arrival 100 ms later.
    EXPECT_EQ(record["minimap_waves"]["frame_age_ms"], Json(600));
    // Reads the record back with the parser of the evidence side, so that writer and reader cannot
    // drift apart unnoticed.
    const auto receipt = evidence::parse_minimap_position_receipt(record);
    ASSERT_TRUE(receipt) << "who reads the record accepts it";
    EXPECT_EQ(receipt->captured_at_ms, 999400u);

    // A single missing lane discards the waves of both sides, but the receipt does not depend on
    // them.
    const Json one_lane_less = changed_at(panel_scene(), "/frame/panel_minimap_waves/by_side/red/bot", {});
    EXPECT_FALSE(filled_record(one_lane_less).contains("minimap_waves"));
    EXPECT_TRUE(filled_record(one_lane_less).contains("minimapPositionReceipt"));
    // A dead ally is taken off the map; the list is still there, only empty, which is not the same
    // as having no list.
    const Json dead = changed_at(panel_scene(), "/match/deadAllyChampionKeys", parsed(R"(["vi"])"));
    EXPECT_EQ(filled_record(dead)["minimap_positions"], parsed("[]"));
    // The match was observed 1501 ms before the frame's capture, too long ago for its list of the
    // dead to be believed, so Vi is shown again.
    const Json long_ago = changed_at(dead, "/match/observedAtMs", 997899);
    EXPECT_EQ(filled_record(long_ago)["minimap_positions"].size(), 1u);
    // Without readable waves there is no list of positions at all, not even the empty one that
    // this scene gave before.
    const Json nothing = changed_at(dead, "/frame/panel_minimap_waves/available", {});
    EXPECT_FALSE(filled_record(nothing).contains("minimap_positions"));
}

}
}
