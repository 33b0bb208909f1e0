/*
 * Checks which gank state a lane gets from its window, the evidence about it, the jungle plan and
 * the side where the enemy jungler is expected. Each case starts from the same uneventful chance,
 * changes a few facts and compares the resulting state key. Without the camera the states are
 * guesses from the map; with it, the lane must prove itself or is skipped.
 */
#include "coach/jungle/gank_states.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// A lane where nothing is wrong, held for long, and the enemy jungler far away
struct Chance {
    LaneWindowRecord window;
    LaneGankEvidence lane{.enemy_alive_known = true, .enemy_alive_count = 1};
    JunglePlanLaneEntry plan;
    std::string jungler_side = "lower";

    // These values alone give "pending", so a different result in a case comes from its own
    // changes.
    Chance() {
        window.lane = "top";
        window.kind = "enemy_over_river_window";
        window.strong_proximity_source = "ostrel_self_minimap_strong_coord";
        window.age_ms = 9000;
        window.score = 50;
    }
    // Enters the plan under "top", the lane set on the window. An empty text stands for no status
    // at all.
    std::string state() const {
        const Json champions = parsed(fmt::format(
            R"({{"enemyJungleTrackingState": {{"confidence": 0.5, "projectedSide": "{}"}}}})", jungler_side));
        const auto status = gank_rescue_state_keys(window, lane, champions, {.entries = {{"top", plan}}});
        return status ? status->state_key : "";
    }
};

// Replaces the whole setup, so a case that sets further setup fields has to do so after this call.
void strong(Chance& c) { c.lane.setup = {.setup_score = 20, .strong_setup = true}; }
void hurt(Chance& c) { c.window.ally_alert = AllyHealthAlert{.lane = "top", .role = "TOP", .health_pct = 0.38}; }
void discouraged(Chance& c) { c.plan.action = "skip_and_clear"; }
void looked_at(Chance& c) { c.window.camera_on_lane = true; }

TEST(GankStates, WhatTheJunglerIsToldOfALane) {
    struct Case {
        const char* name;
        void (*change)(Chance&);
        const char* state;
    };
    // A discouraging plan removes an ordinary gank but only lowers a rescue from "go" to
    // "pending". A dead ally likewise gives no state from the map, yet a visible skip once the
    // camera is on the lane.
    const Case cases[] = {
        {"nothing special", [](Chance&) {}, "gank_window_pending_top"},
        {"well suited champions", strong, "gank_window_map_go_top"},
        {"too young for it",
         [](Chance& c) {
             strong(c);
             // At 9,000 ms the same champions were enough for a "go"; at 6,999 they are not.
             c.window.age_ms = 6999;
         },
         "gank_window_pending_top"},
        {"an enemy who can't flee", [](Chance& c) { c.lane.setup.vulnerability_score = 12; }, "gank_window_map_go_top"},
        {"the plan is against it", discouraged, ""},
        {"the ally is dead", [](Chance& c) { c.lane.teammates.any_dead = true; }, ""},
        {"and the camera shows it",
         [](Chance& c) {
             looked_at(c);
             c.lane.teammates.any_dead = true;
         },
         "gank_window_skip_top"},
        {"an ally in trouble", hurt, "gank_window_rescue_go_top"},
        {"from afar",
         [](Chance& c) {
             hurt(c);
             // Without a strong sign that the player is near, even an ally at 0.38 health makes no
             // rescue.
             c.window.strong_proximity_source = "";
         },
         "gank_window_pending_top"},
        {"against the plan",
         [](Chance& c) {
             hurt(c);
             discouraged(c);
         },
         "gank_window_rescue_pending_top"},
        {"their jungler comes, and an ally presses",
         [](Chance& c) {
             strong(c);
             c.jungler_side = "upper";
             // Younger than the 6,999 ms that kept a strong setup pending, so the counter-gank
             // rests on the jungler's side and the pressing ally. It is possible from 5,000 ms,
             // and 4,999 falls short.
             c.window.age_ms = 5000;
             c.lane.ally_pressing_by_map = true;
         },
         "gank_window_counter_top"},
        {"a moment earlier",
         [](Chance& c) {
             c.jungler_side = "upper";
             c.window.age_ms = 4999;
             c.lane.ally_pressing_by_map = true;
         },
         "gank_window_pending_top"},
        {"their jungler alone is no reason", [](Chance& c) { c.jungler_side = "upper"; }, "gank_window_pending_top"},
        {"the camera shows a weak enemy",
         [](Chance& c) {
             // With the camera on the lane the window's age is no longer enough: it takes
             // something like an enemy at 0.45 health, or else the lane is skipped.
             looked_at(c);
             c.lane.enemy_health_min = 0.45;
         },
         "gank_window_go_top"},
        {"with too many minions",
         [](Chance& c) {
             looked_at(c);
             c.lane.enemy_health_min = 0.45;
             // Four minions behind, counted with a confidence of 0.65, outweigh the same weak
             // enemy.
             c.lane.setup.minion_delta = -4;
             c.lane.setup.count_confidence = 0.65;
         },
         "gank_window_skip_top"},
        {"the camera shows nothing of him", looked_at, "gank_window_skip_top"},
        {"but the minions, and champions suit",
         [](Chance& c) {
             strong(c);
             looked_at(c);
             // No enemy health is given here. The progress of the wave on the map and the strong
             // setup carry the "go" together.
             c.lane.ally_map_progress = 0.5;
         },
         "gank_window_go_top"},
    };
    for (const Case& c : cases) {
        Chance chance;
        c.change(chance);
        EXPECT_EQ(chance.state(), c.state) << c.name;
    }
}

}
}
