/*
 * Plays a gank call from its first hint to its end, one second at a time. see() moves the match on
 * and draws a new screen; judge() runs the status judgement on it and turns the jungle call events
 * into short texts. They are called in that order for each second, with one CoachLiveState kept
 * throughout, because the call depends on how long the window has lasted.
 */
#include <gmock/gmock.h>
#include "coach/facts/live_champion_state.hpp"
#include "coach/lanes/laning_screen.hpp"
#include "coach/runtime/status/status_runtime.hpp"

namespace tarnivel::coach {
namespace {

// ORDER's jungler in the upper river, while an enemy stands before Malphite's turret
struct GankMatch : Screen {
    GankMatch() : Screen("JUNGLE") {
        snapshot.member("activePlayer").member("championStats").set("resourceValue", 80);
        player("ORDER", "TOP") =
            changed(player("ORDER", "TOP"), R"({"championName": "Malphite", "rawChampionName": null})");
    }

    void see(bool has_enemy) {
        // Time moves on first, because the frame's id and time below are made from now.
        go_on();
        // A new document each second drops the icons of the last one, so the enemy is gone as soon
        // as it isn't placed again.
        visual = parsed(R"({"availability": {"usable": true}, "minimap_positions": [],
            "champion_state": {"ally": {"TOP": {"champion": "Malphite", "healthPct": 0.8, "resourcePct": 0.9}}}})");
        visual.set("sourceFrameId", fmt::format("f{}", now));
        visual.set("observedAtMs", now);
        place("ORDER", "JUNGLE", {4900, 10'400}).set("lane_region", "unknown");
        Json& malphite = place("ORDER", "TOP", {1400, 6000});
        malphite.set("championName", "Malphite");
        malphite.set("progress", 0.25);
        if (has_enemy) place("CHAOS", "TOP", {1400, 7000}).set("progress", 0.3);
    }

    // What is recorded of the jungler's calls in this second
    std::vector<std::string> judge(CoachLiveState& coach) {
        const StatusConditions watching{
            .in_game = true, .status_lights = true, .requests_are_ready = true, .map_id = 11};
        StatusOutcome outcome = judge_status(
            coach, tick(), watching,
            StatusInputs{.lane_assignments = build_live_champion_state(tick().match), .visual_evidence = visual});
        // Events of other kinds are left out, so the expected list holds just the calls and their
        // follow-up.
        std::vector<std::string> told;
        for (const Json& event : outcome.events) {
            const std::string_view kind = text_of(event["eventKind"]);
            if (kind == "jungle_call_event")
                told.push_back(fmt::format("{} {}", text_of(event["call"]), text_of(event["reasonKind"])));
            if (kind == "jungle_call_followup") told.push_back(fmt::format("ended: {}", text_of(event["endReason"])));
        }
        return told;
    }
};

TEST(GankCall, ComesWhenTheWindowLastsAndIsFollowedToItsEnd) {
    GankMatch match;
    CoachLiveState coach;
    std::vector<std::string> told;
    for (int second = 0; second < 16; ++second) {
        // The enemy is there in seconds 0 to 11. The call first comes at 5 as gank_almost,
        // escalates at 7, and ends at 12, the first second without the enemy.
        match.see(second < 12);
        for (std::string& each : match.judge(coach)) told.push_back(fmt::format("{}: {}", second, each));
    }
    EXPECT_THAT(told,
                testing::ElementsAre("5: gank_almost entered", "7: gank escalated", "12: ended: status_disappeared"));
}

}
}
