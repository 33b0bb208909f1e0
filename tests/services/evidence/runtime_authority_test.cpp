/*
 * Checks the summary that states what is known about a running game, how it is attached to a
 * status, and how visual evidence is turned into a flat list of facts. The summary gets an id from
 * role and game time and lists what is missing. Attaching puts it at the top of the status and
 * into the evidence of its parts, so that each can be traced to the same frame. add_visual_facts
 * writes its results into the record it reads.
 */
#include "services/evidence/runtime_authority.hpp"
#include <gmock/gmock.h>
#include "services/evidence/visual_facts.hpp"
#include "support/parsed.hpp"

namespace tarnivel::evidence {
namespace {

using testing::SizeIs;

TEST(RuntimeAuthority, SaysWhatIsMissing) {
    const Json positions = parsed(R"({"minimap_positions": [{"team": "ALLY"}, {}]})"), known = parsed(R"({"top": {}})");
    // The role is trimmed and put in capitals, the champion gets its proper spelling and 754.9
    // seconds are cut to 754 for the id.
    const Json frame = build_runtime_authority_summary({.role = " jungle ",
                                                        .champion = "monkeyking",
                                                        .game_time = 754.9,
                                                        .visual_evidence = positions,
                                                        .lane_pressure = known,
                                                        .objectives = known});
    EXPECT_EQ(frame["authorityFrameId"], Json("runtime_authority:JUNGLE:754"));
    EXPECT_EQ(frame["identity"]["activeChampionName"], Json("MonkeyKing"));
    EXPECT_EQ(frame["game"]["phase"], Json("opening"));
    // The second position has no team, which is enough for the binding to be reported as missing.
    // Lane pressure and objectives were given, so they aren't listed.
    EXPECT_EQ(frame["diagnostics"]["items"], parsed(R"(["camera_lane_unavailable", "minimap_team_binding_missing"])"));
    EXPECT_EQ(frame["diagnostics"]["has_blocking_issue"], Json(true));

    // A negative time counts as 0. Without any positions there is no complaint about their teams.
    const Json nothing = build_runtime_authority_summary({.role = "UNKNOWN", .game_time = -3, .camera_lane = "mid"});
    EXPECT_EQ(nothing["authority_frame_id"], Json("runtime_authority:UNKNOWN:0"));
    EXPECT_EQ(nothing["diagnostics"]["items"],
              parsed(R"(["identity_role_unknown", "lane_pressure_unavailable", "objective_state_unavailable"])"));
    EXPECT_TRUE(nothing["status"]["selected"].is_null());
}

TEST(RuntimeAuthority, EveryPartOfAStatusNamesItsFrame) {
    const Json verdict = parsed(R"({"kind": "gank"})");
    const Json frame =
        build_runtime_authority_summary({.role = "JUNGLE", .game_time = 60, .jungle_live_verdict = verdict});
    // Four parts in different states: evidence that has to be created, evidence that is text and
    // stays as it is, an empty note that stays empty, and a log that gets the summary added.
    Json status = parsed(R"({"statusBubble": {"tone": "go"}, "status_bubble": {"evidence": "text"}, "coachNote": {},
                             "coach_note": {"jungle_decision_event_log": {"a": 1}}})");
    attach_runtime_authority_frame(status, frame);
    const Json& read = status;
    EXPECT_EQ(read["runtime_authority"], frame);
    EXPECT_EQ(read["statusBubble"]["evidence"]["authorityFrameId"], Json("runtime_authority:JUNGLE:60"));
    EXPECT_EQ(read["statusBubble"]["evidence"]["decisionTrace"]["selectedVerdict"], verdict);
    EXPECT_EQ(read["status_bubble"]["evidence"], Json("text"));
    EXPECT_TRUE(read["coachNote"].empty());
    EXPECT_EQ(read["coach_note"]["jungle_decision_event_log"]["runtime_authority_summary"]["role"], Json("JUNGLE"));
    // A status that isn't an object is left alone.
    Json list = Json::array();
    attach_runtime_authority_frame(list, frame);
    EXPECT_EQ(list, Json::array());
}

TEST(VisualFacts, HaveOneForm) {
    // Holds one usable entry of each of the five kinds. The first hero has no hp_ratio and the
    // first position is marked invalid, so neither becomes a fact.
    Json record = parsed(R"({"schemaVersion": "tarnivel_visual_evidence_v1", "evidenceId": "ostrel:1:ready",
        "availability": {"usable": true}, "camera_view": {"currentLane": "mid", "method": "box", "confidence": 0.9},
        "lanePressure": {"top": {"ally": 6, "pressure_state": " pushing "}},
        "hero_health_estimates": [{"team": "ally"}, {"hp_ratio": 0.5, "champion": "Ahri"}],
        "champion_state": {"ally": {"adc": {"dead": true}}},
        "minimap_positions": [{"x": 1, "y": 2, "xyValid": false}, {"x": 7000, "y": 7100, "champion": "Ahri", "confidence": 0.8}]})");
    add_visual_facts(record);
    const Json& read = record;
    EXPECT_EQ(read["factCount"], Json(5));
    EXPECT_EQ(read["factSummary"]["byKind"], parsed(R"({"camera_lane": 1, "lane_pressure": 1, "visible_hero_health": 1,
        "teammate_hud_state": 1, "minimap_position": 1})"));
    EXPECT_EQ(read["facts"][1]["value"]["allyMinions"], Json(6));
    // The number is the place in the source list, not among the facts, so the skipped first hero
    // still counts.
    EXPECT_EQ(read["facts"][2]["fact_id"], Json("ostrel:1:ready:visible_hero_health:hero:1"));
    EXPECT_EQ(read["facts"][3]["scope"]["role"], Json("ADC"));
    EXPECT_EQ(read["facts"][4]["scope"]["index"], Json(1));
    EXPECT_EQ(read["facts"][4]["scope"]["championKey"], Json("ahri"));

    // With these there are 61 usable heroes and four other facts, 65 in all, of which 48 are kept.
    for (int i = 0; i < 60; ++i) record.member("hero_health_estimates").push(parsed(R"({"hp_ratio": 1})"));
    add_visual_facts(record);
    EXPECT_THAT(read["facts"].items(), SizeIs(48));
    EXPECT_EQ(read["fact_summary"]["truncated"], Json(true));
    // Running it again on unusable evidence must also clear the facts of the earlier run.
    record.member("availability").set("usable", false);
    add_visual_facts(record);
    EXPECT_TRUE(read["facts"].empty());
}

}
}
