/*
 * Checks which of the competing jungle messages is displayed, for how long, and why a lane is
 * given up. Up to three candidates compete: a gank, the closing of an earlier gank, and an
 * objective. The selection returns the winner with its hold time, and the losers with a reason
 * each. Skip reasons come from the lane evidence, and a closure comes from the last displayed
 * light together with what is now known of its lane.
 */
#include "coach/jungle/gank_selection.hpp"
#include <gmock/gmock.h>

namespace tarnivel::coach {
namespace {

GankCandidate status(std::string_view state_key, std::string_view tone = "stable") {
    return {.tone = tone, .state_key = std::string(state_key)};
}

// Derives the window kind and skip reason with the functions under test instead of spelling them
// out. Verified means that the camera is on the lane, so the flag goes into both the window and
// the offer.
GankOffer offer(std::string_view state_key, bool is_verified = false) {
    const GankCandidate gank = status(state_key);
    LaneWindowRecord window;
    window.camera_on_lane = is_verified;
    return {gank, gank_window_kind(gank, &window), gank_skip_reason(gank, nullptr), is_verified};
}

TEST(GankSelection, OneIsShownAndTheOthersSayWhatWasAgainstThem) {
    const GankClosure closure{status("gank_window_skip_mid"), "enemy_dead"};
    struct Case {
        const char* name;
        std::optional<GankOffer> gank;
        std::optional<GankClosure> closure;
        std::optional<GankCandidate> objective;
        std::string shown;
    };
    // A closure beats a merely pending gank, and even an objective with tone "go", but gives way
    // to a counter-gank or a gank the camera confirms. Skipped ganks, closures and quiet
    // objectives are held for 4,500 ms, the others for 9,000.
    const Case cases[] = {
        {"a counter-gank can't wait",
         offer("gank_window_counter_top"),
         closure,
         {},
         "countergank_window 9000; lower_priority_closure_candidate"},
        {"a plain gank can", offer("gank_window_pending_top"), closure, status("objective_resource_commit", "go"),
         "gank_window_closure 4500; lower_priority_gank_candidate; suppressed_by_time_sensitive_lane_window"},
        {"unless the camera is there",
         offer("gank_window_go_top", true),
         closure,
         {},
         "verified_gank_window 9000; lower_priority_closure_candidate"},
        {"danger at a monster goes before it",
         offer("gank_window_pending_top"),
         {},
         status("objective_resource_risk", "danger"),
         "objective_resource 9000; objective_has_current_display_priority"},
        {"a quiet monster doesn't",
         offer("gank_window_pending_top"),
         {},
         status("objective_resource_skip"),
         "gank_window 9000; suppressed_by_time_sensitive_lane_window"},
        {"what is skipped is shown briefly", offer("gank_window_skip_top"), {}, {}, "gank_verification_result 4500"},
        {"so is a monster", {}, {}, status("objective_resource_skip"), "objective_resource 4500"},
        {"nothing", {}, {}, {}, ""},
    };
    for (const Case& c : cases) {
        const auto selection = select_gank_display_candidate(c.gank, c.closure, c.objective);
        std::string shown;
        if (selection) shown = fmt::format("{} {}", selection->selected.candidate_type, selection->selected.hold_ms);
        // The reasons are joined in the order returned, so the order of the losers is tested too.
        // No selection leaves the text empty.
        if (selection)
            for (const Json& other : selection->suppressed) shown += "; " + std::string(*other["reason"].as_text());
        EXPECT_EQ(shown, c.shown) << c.name;
    }
}

TEST(GankSelection, WhyALaneIsLeftAlone) {
    const GankCandidate skip = status("gank_window_skip_top");
    // The evidence in "dead" says that the living enemies are known but leaves their count at its
    // default, which reads as nobody alive. In "quiet" that knowledge is missing, so the same
    // count proves nothing.
    const LaneGankEvidence quiet, away{.teammates_seen = {true, true}}, dead{.enemy_alive_known = true},
        escapes{.setup = {.escape_penalty = 12}, .enemy_health_min = 0.58};
    EXPECT_EQ(gank_skip_reason(skip, nullptr), "lost_window");
    EXPECT_EQ(gank_skip_reason(skip, &away), "ally_unavailable");
    EXPECT_EQ(gank_skip_reason(skip, &dead), "enemy_dead");
    EXPECT_EQ(gank_skip_reason(skip, &escapes), "target_escape_blocks");
    EXPECT_EQ(gank_skip_reason(skip, &quiet), "verified_not_gankable");
    // A state that is not a skip has no skip reason, even with a dead enemy.
    EXPECT_EQ(gank_skip_reason(status("gank_window_go_top"), &dead), "");
}

TEST(GankSelection, AGankThatBecamePointlessIsClosedForAMoment) {
    StatusLightEntry last{.taken_at_ms = 10'000, .action = "gank_commit", .lane = "bot"};
    LaneGanks lanes;
    // A recent gank alone closes nothing; the lane must also have become pointless.
    EXPECT_FALSE(recent_gank_closure(&last, lanes, 11'000));
    lanes.bot.teammates.any_dead = true;
    // Taken at 10'000, the gank can be closed up to and including 15'000, and no longer at 15'001.
    const auto closure = recent_gank_closure(&last, lanes, 15'000);
    ASSERT_TRUE(closure);
    EXPECT_EQ(closure->reason, "ally_unavailable");
    EXPECT_EQ(closure->status.state_key, "gank_window_skip_bot");
    EXPECT_EQ(closure->status.label, "下路抓人条件不足");
    EXPECT_EQ(closure->status.short_text, "继续刷野 · 找位回城");
    EXPECT_FALSE(recent_gank_closure(&last, lanes, 15'001));
    // Back at 11'000 and with the ally still dead, the action is the sole thing that prevents the
    // closure.
    last.action = "gank_skip";
    EXPECT_FALSE(recent_gank_closure(&last, lanes, 11'000));
}

}
}
