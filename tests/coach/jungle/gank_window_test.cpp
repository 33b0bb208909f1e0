/*
 * Runs the gank decision on a hand-built tick and checks the status document it yields, then
 * checks the verdict and live state derived from a status bubble. Tick holds the inputs as plain
 * fields, and its status() builds a new match and view from them, so a test changes a field and
 * simply asks again. The one thing carried from one call to the next is the objective lane memory,
 * which makes the order of calls matter in the monster test. The last test skips the fixture:
 * evaluate_jungle_status turns a bubble into a verdict, and build_jungle_live_state needs both.
 */
#include "coach/jungle/gank_window.hpp"
#include <gtest/gtest.h>
#include "coach/jungle/jungle_live_state.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// ORDER's jungler near the top lane, where an enemy has come too far
struct Tick {
    // The riotId has to equal the one given to activePlayer in status(), which ties this entry to
    // the player himself. There is no isDead key, so he counts as alive until a test sets it.
    Json player = parsed(R"({"riotId": "Me#1", "team": "ORDER"})"), nothing, health = 0.5;
    Json champions = parsed(R"({"ally": {"TOP": {"champion": "Malphite", "dead": false}},
                                "enemy": {"TOP": {"champion": "Darius", "dead": false}}})");
    LaneWindowRecord window;
    std::optional<StatusLightEntry> last_gank;
    ObjectiveLaneMemory memory;
    double game_time = 1234.5;
    std::string_view objective, camera_lane;

    Tick() {
        window.lane = "top";
        window.kind = "enemy_over_river_window";
        window.enemy_progress = 0.1235;
        // First seen plus age gives 991'000 + 9000 = 1'000'000, the clock that status() passes in,
        // so the window agrees with its tick.
        window.first_seen_at_ms = 991'000;
        window.age_ms = 9000;
        window.score = 50.456;
    }
    // The window and the last gank are handed over as pointers, with null standing for none.
    Json status(bool has_window = true) {
        const Json match =
            Json::object({{"activePlayer", Json::object({{"riotId", "Me#1"}})}, {"allPlayers", Json::array({player})}});
        const TickView tick{live_match(match), nothing, MatchRole::jungle, game_time, 1'000'000, "7"};
        return evaluate_gank_window(memory, {.tick = tick,
                                             .own_health = health,
                                             .lane_pressure = nothing,
                                             .visual_evidence = nothing,
                                             .champions = champions,
                                             .camera_lane = camera_lane,
                                             .window = has_window ? &window : nullptr,
                                             .coach_plan = nothing,
                                             .quest_plan = nothing,
                                             .last_gank = last_gank ? &*last_gank : nullptr,
                                             .objective_key = objective,
                                             .objective_label = objective});
    }
};

TEST(GankWindow, AChanceBecomesAStatusWithItsReasons) {
    Tick tick;
    const Json status = tick.status();
    const Json &bubble = status["statusBubble"], &evidence = bubble["evidence"], &note = status["coach_note"];
    EXPECT_EQ(status["priorityKey"].as_text(), "status:jungle:gank_commit:gank_window_map_go_top:top:none::308");
    EXPECT_EQ(status["statusTone"].as_text(), "go");
    EXPECT_EQ(status["mainline_phase"].as_text(), "mid");
    EXPECT_EQ(bubble["copyId"].as_text(), "gank_window_map_go.top");
    EXPECT_EQ(bubble["label"].as_text(), "上路有抓人机会");
    EXPECT_EQ(bubble["short"].as_text(), "抓上路 · 继续刷野");
    // The id is made of the lane and the time the window was first seen, so it stays the same
    // while the window ages.
    EXPECT_EQ(evidence["jungleGankWindow"]["windowId"].as_text(), "top:991000");
    // Progress is rounded to three decimals (0.1235 to 0.124) and the score below to two (50.456
    // to 50.46).
    EXPECT_EQ(evidence["jungleGankWindow"]["enemyProgress"].as_f64(), 0.124);
    EXPECT_EQ(evidence["jungleGankWindow"]["score"].as_f64(), 50.46);
    EXPECT_EQ(evidence["topLane"]["teammateDead"].as_bool(), false);
    EXPECT_TRUE(evidence["objectiveWindow"].is_null());
    // The message is the bubble's label and short text joined by a slash.
    EXPECT_EQ(note["message"].as_text(), "上路有抓人机会 / 抓上路 · 继续刷野");
    EXPECT_EQ(note["note_id"].as_text(), "jungle_status:gank_window_map_go_top:82");
    EXPECT_EQ(note["jungle_decision_event_log"]["event_type"].as_text(), "gank_countergank_window");
    EXPECT_EQ(note["condition_evidence"]["gank_window"], evidence["jungleGankWindow"]);

    // The open window is still passed in here, so it is the player's death alone that silences the
    // status.
    tick.player.set("isDead", true);
    EXPECT_TRUE(tick.status().is_null());
}

TEST(GankWindow, AGankThatCanNoMoreSucceedIsCalledOff) {
    Tick tick;
    EXPECT_TRUE(tick.status(false).is_null());
    // Taken at 999'000, one second before the tick's clock, so the gank is still recent enough to
    // be called off. Without it the same input gave null just above.
    tick.last_gank = StatusLightEntry{.taken_at_ms = 999'000, .action = "gank_commit", .lane = "top"};
    // The dead opponent is what the outcome below names as the reason.
    tick.champions.member("enemy").member("TOP").set("dead", true);
    const Json status = tick.status(false);
    EXPECT_EQ(status["statusBubble"]["stateKey"].as_text(), "gank_window_skip_top");
    EXPECT_EQ(status["statusBubble"]["evidence"]["verificationOutcome"].as_text(), "enemy_dead");
    EXPECT_EQ(status["statusBubble"]["evidence"]["previousStatus"]["kind"].as_text(), "gank_commit");
}

TEST(GankWindow, AMonsterIsToldOfWhereNoLaneIs) {
    Tick tick;
    tick.game_time = 310;
    // The part before the colon comes back below as the note's objective, while the full key
    // identifies the window.
    tick.objective = "dragon:300";
    tick.camera_lane = "mid";
    const Json status = tick.status(false);
    const Json &evidence = status["statusBubble"]["evidence"], &note = status["coachNote"];
    EXPECT_EQ(evidence["selectedCandidateType"].as_text(), "objective_resource");
    EXPECT_EQ(evidence["objectiveWindow"]["key"].as_text(), "dragon:300");
    EXPECT_EQ(evidence["resourceDecision"]["stateKey"], status["statusBubble"]["stateKey"]);
    EXPECT_TRUE(evidence["objectiveLanes"].is_object());
    EXPECT_EQ(note["jungle_decision_event_log"]["objective_window"]["objective"].as_text(), "dragon");
    // The lane seen by the camera was stored, so the memory is filled as a side effect of asking.
    EXPECT_EQ(tick.memory.seen.size(), 1u);

    tick.player.set("isDead", true);
    EXPECT_TRUE(tick.status(false).is_null());
    // Death does more than return null: it also empties the memory, so lanes seen before it don't
    // count afterwards.
    EXPECT_TRUE(tick.memory.seen.empty());
}

TEST(JungleLiveState, TheVerdictSaysWhatAStatusIsAboutAndWhy) {
    // Each oddity here is used below: a padded tone, a missing short text, evidence keys in both
    // snake and camel case, and reasons that are repeated, blank or not text.
    const Json bubble = parsed(R"({"tone": " prepare ", "stateKey": "gank_window_pending_mid", "detail": "d",
        "evidence": {"objective_window": {"key": "dragon:300"}, "low_hp_rescue_window": {"source": "low_health"},
                     "resourceDecision": {"riskReasons": ["a", " ", "a", 1], "missing_evidence": ["b"]},
                     "jungleGankWindow": {"policy": "p", "windowType": "b"}}})");
    const Json verdict = evaluate_jungle_status(bubble, {612.345, 1000});
    EXPECT_EQ(verdict["kind"].as_text(), "gank_verify");
    EXPECT_EQ(verdict["color"].as_text(), "yellow");
    EXPECT_EQ(verdict["confidence"].as_text(), "medium");
    // No evidence names a lane, so it is taken from the end of the state key.
    EXPECT_EQ(verdict["lane"].as_text(), "mid");
    EXPECT_EQ(verdict["objective"].as_text(), "dragon:300");
    EXPECT_EQ(verdict["short"].as_text(), "d");
    // The state key leads, then come risks, missing evidence, the window's policy and type, and
    // the rescue source. The second "a", the blank and the number 1 are dropped, and so is the
    // window type "b", because missing evidence already gave it.
    EXPECT_EQ(verdict["reasons"], parsed(R"(["gank_window_pending_mid", "a", "b", "p", "low_health"])"));
    EXPECT_EQ(verdict["gameTime"].as_f64(), 612.3);
    // A verdict lasts 15 seconds on both clocks: 612.3 + 15 = 627.3 in game time, and 1000 +
    // 15'000 = 16'000 in milliseconds.
    EXPECT_EQ(verdict["expires_at"].as_f64(), 627.3);
    EXPECT_EQ(verdict["expiresAtUnixMs"].as_i64(), 16'000);

    const Json state = build_jungle_live_state(bubble, verdict, parsed(R"({"x": 1})"), {612.345, 1000});
    EXPECT_EQ(state["selected"], verdict);
    EXPECT_EQ(state["decisionTrace"]["selected_state_key"].as_text(), "gank_window_pending_mid");
    EXPECT_EQ(state["lowHpRescueWindow"]["source"].as_text(), "low_health");
    EXPECT_EQ(state["enemy_jungle_tracking_state"]["x"].as_i64(), 1);
    EXPECT_TRUE(state["lanes"]["top"].is_null());

    EXPECT_TRUE(evaluate_jungle_status(parsed(R"({"stateKey": "lane_stable"})"), {}).is_null());
    // Without a verdict there is no state, even for a bubble that has one.
    EXPECT_TRUE(build_jungle_live_state(bubble, {}, {}, {}).is_null());
}

}
}
