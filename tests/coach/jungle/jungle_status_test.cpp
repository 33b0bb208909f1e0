/*
 * Checks the parts that feed the jungle status: health bars sorted by lane, runtime evidence, the
 * player's own resources, and the combined view for readers. The evidence and view tests share a
 * theme: data told from outside keeps its values and is filled in with derived fields, while
 * oversized text, nested visual evidence and duplicate spellings are left out.
 */
#include "coach/jungle/jungle_status.hpp"
#include <gtest/gtest.h>
#include "coach/jungle/jungle_evidence.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(JungleEvidence, HealthBarsBelongToTheLaneThatTheCameraShows) {
    // Team names come in either case and health under three different keys. The neutral bar and
    // the enemy without a value are dropped, and the rest are numbered within their team.
    const Json seen = parsed(R"({"hero_health_estimates": [
        {"team": "ALLY", "hp_ratio": 0.33333}, {"team": "ally", "health_pct": 1}, {"team": "enemy", "healthPct": 0.5},
        {"team": "neutral", "hp_ratio": 0.1}, {"team": "enemy"}]})");
    EXPECT_EQ(visual_lane_model(seen, "mid", "s")["hero_health_estimates"],
              parsed(R"({"mid": {"ally_1": 0.333, "ally_2": 1.0, "enemy_1": 0.5}})"));
    // Without a lane the bars can't be assigned, so there is no model.
    EXPECT_TRUE(visual_lane_model(seen, "", "").is_null());
}

TEST(JungleEvidence, WhatOthersTellIsCompletedButNotReplaced) {
    const Json nothing;
    std::optional<LaneWindowRecord> window;
    // Captures by reference, so the window filled in further down is seen by later calls.
    const auto evidence = [&](const Json& told, std::string_view lane) {
        return jungle_runtime_evidence({told, lane, window, "", "", nothing, nothing, nothing});
    };
    EXPECT_TRUE(evidence({}, "").is_null());
    // A lane alone is enough for a record, but with neither lane nor data there is none.
    EXPECT_EQ(evidence({}, "top")["target_lane"].as_text(), "top");

    window.emplace();
    window->lane = "bot";
    window->kind = "enemy_over_river_window";
    window->ally_alert = AllyHealthAlert{.lane = "bot", .role = "ADC", .health_pct = 0.1235};
    // The told position has only a region. The long text is far too big to be passed on, and has
    // to go without taking its siblings along.
    const Json record =
        evidence(parsed(fmt::format(R"({{"jungleRuntimeEvidence": {{"selfPosition": {{"region": "river"}},
                                                          "endless": "{}"}}}})",
                                    std::string(5000, 'x'))),
                 "bot");
    EXPECT_EQ(record["selfPosition"]["region"].as_text(), "river");
    // The snake-case twin is the completed one: it gains the lane that was asked about.
    EXPECT_EQ(record["self_position"]["nearTargetLane"].as_text(), "bot");
    EXPECT_EQ(record["minimapHeroPositionState"]["bot"]["enemy_depth"].as_text(), "enemy_pushed_past_river");
    // Taken from the window's ally alert, with 0.1235 rounded to 0.124.
    EXPECT_EQ(record["lowHpRescueWindow"]["healthPct"].as_f64(), 0.124);
    EXPECT_FALSE(record.contains("endless"));
}

TEST(JungleStatus, ThePlayersOwnState) {
    const LiveMatch match = live_match(R"({"activePlayer": {"riotId": "Me#EUW", "level": 7, "currentGold": 312.5,
            "championStats": {"currentHealth": 500, "maxHealth": 1500, "resourceValue": 250, "resourceMax": 1000}},
        "allPlayers": [{"riotId": "Me#EUW", "level": 7, "isDead": true, "items": [{"itemID": 1055}, {"itemID": 0}]}]})");
    // Ratios are rounded to three decimals: 500 / 1500 gives 0.333. The slot with item id 0 is not
    // counted, so one item is left.
    EXPECT_EQ(
        self_resource_frame(match),
        parsed(R"({"level": 7, "gold": 312.5, "dead": true, "healthPct": 0.333, "manaPct": 0.25, "itemCount": 1})"));
    // With no match data, health falls to 0.0 while mana stays null, as some champions have none.
    EXPECT_EQ(
        self_resource_frame({}),
        parsed(R"({"level": null, "gold": null, "dead": false, "healthPct": 0.0, "manaPct": null, "itemCount": 0})"));
}

TEST(JungleStatus, ReadersGetOneDocumentOfASensibleSize) {
    // The visual evidence lies one level down, to show that it is removed from nested objects too.
    const Json snapshot = Json::object(), seen = parsed(R"({"cameraView": {"currentLane": "top"}})"),
               tracking = parsed(R"({"available": true, "enemyChampion": "Vi"})"),
               told = parsed(R"({"runtimeEvidence": {"targetLane": "bot", "deep": {"visualEvidence": 1, "kept": 2}}})"),
               lanes = parsed(R"({"ally": {"TOP": {"champion": "Garen"}}})");
    const TickView tick{read_live_match(snapshot), snapshot, MatchRole::jungle, 600, 1'000'000, "7"};
    JungleCaches caches;
    const JungleEvaluation evaluation = evaluate_lane_pressure_status(caches, {.tick = tick,
                                                                               .visual_evidence = seen,
                                                                               .enemy_jungle_tracking = tracking,
                                                                               .objective_key = "",
                                                                               .lane_state = lanes,
                                                                               .live_context = told});
    const Json view = evaluation.live.status_view();
    // The told lane appears at the top level and again inside the runtime evidence.
    EXPECT_EQ(view["targetLane"].as_text(), "bot");
    EXPECT_EQ(view["deep"], parsed(R"({"kept": 2})"));
    EXPECT_EQ(view["jungleRuntimeEvidence"]["targetLane"].as_text(), "bot");
    EXPECT_EQ(view["cameraLaneInspection"]["currentLane"].as_text(), "top");
    EXPECT_EQ(view["championState"]["enemyJungleTrackingState"]["enemyChampion"].as_text(), "Vi");
    // Only the camel-case spelling is left in the view, which keeps the document small.
    EXPECT_FALSE(view["championState"].contains("enemy_jungle_tracking_state"));
}

}
}
