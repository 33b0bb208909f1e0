/*
 * Checks how an urgent hint is laid over a jungle status. evaluate_jungle_immediate takes the
 * current status, the frame the hint was seen in and the hint itself. With a status it replaces
 * the bubble but keeps unrelated fields and a summary of what was selected before; without one it
 * builds a status from nothing. The wording's id decides the state key and has to be a known one.
 */
#include "coach/jungle/jungle_immediate.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

const TopStatusEvidence frame{.source_frame_id = "f-17", .observed_at_ms = 5, .fresh_for_ms = 1200, .game_time = 61};

TEST(JungleImmediate, AWeakWaveReplacesTheGankButRemembersIt) {
    // "kept" stands for any field the hint knows nothing about, and has to survive the
    // replacement.
    const Json gank = parsed(R"({"kept": 1, "statusTone": "go", "statusBubble": {"stateKey": "gank_window_go_top",
        "tone": "go", "label": "l", "evidence": {"jungleGankWindow": {"lane": "top"}}}})");
    const Json status = evaluate_jungle_immediate(gank, frame,
                                                  {.state_key = "wave_wait",
                                                   .copy_id = "gank_window_pending.{lane}.weak_wave",
                                                   .lane = "top",
                                                   .trigger = "weak"});
    const Json &bubble = status["statusBubble"], &evidence = bubble["evidence"];
    EXPECT_EQ(status["kept"].as_i64(), 1);
    EXPECT_EQ(status["statusTone"].as_text(), "prepare");
    // Built from the hint's state key, lane and trigger.
    EXPECT_EQ(status["priorityKey"].as_text(), "status:jungle:optional:wave_wait:top:weak");
    EXPECT_EQ(status["status_bubble"], bubble);
    // The lane fills its place in the copy id, and the last part, "weak_wave", is left out of the
    // state key.
    EXPECT_EQ(bubble["stateKey"].as_text(), "gank_window_pending_top");
    EXPECT_EQ(bubble["label"].as_text(), "上路兵堆血量低");
    EXPECT_EQ(evidence["jungleGankWindow"]["lane"].as_text(), "top");
    // Only key, tone and label of the replaced bubble are remembered, not its evidence.
    EXPECT_EQ(evidence["jungleImmediate"]["originalSelected"],
              parsed(R"({"stateKey": "gank_window_go_top", "tone": "go", "label": "l"})"));
    // The frame's id makes the evidence traceable to the picture it came from.
    EXPECT_EQ(evidence["roleDecision"]["evidenceRefs"], parsed(R"(["hp_visual:f-17", "weak"])"));
}

TEST(JungleImmediate, ALookAheadStandsAlone) {
    JungleImmediate look{
        .state_key = "vision_check", .copy_id = "jungle_optional_vision_check.covered", .trigger = "dark"};
    const Json status = evaluate_jungle_immediate({}, frame, look);
    EXPECT_EQ(status["statusBubble"]["stateKey"].as_text(), "jungle_optional_vision_check");
    // A hint without a lane has "none" in that place.
    EXPECT_EQ(status["priorityKey"].as_text(), "status:jungle:optional:vision_check:none:dark");
    EXPECT_EQ(status["show"].as_bool(), true);
    EXPECT_TRUE(status["statusBubble"]["evidence"]["jungleImmediate"]["originalSelected"].is_null());
    look.copy_id = "unheard_of";
    // Unknown wording gives no status at all.
    EXPECT_TRUE(evaluate_jungle_immediate({}, frame, look).is_null());
}

}
}
