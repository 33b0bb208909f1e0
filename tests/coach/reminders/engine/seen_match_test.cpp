/*
 * A scene of 40 seconds is played to the engine frame by frame, and the tests ask whether a
 * condition comes to hold in it. Each second a made-up frame becomes an evidence record, then
 * positions bound to the match, remembered sightings and battlefield facts, and on these the rule
 * is evaluated. Engine state and sightings last for the whole scene, since conditions about time,
 * movement or absence need what came before. The cases share the scene, so moving one champion can
 * change the answer to several of them.
 */
#include <gtest/gtest.h>
#include "coach/context/lane_assignment.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/reminders/conditions/watched_match.hpp"
#include "coach/reminders/engine/evaluation.hpp"
#include "coach/reminders/engine/state.hpp"
#include "services/evidence/minimap_binding.hpp"
#include "services/evidence/visual_evidence_record.hpp"
#include "services/sidecar/map_evidence.hpp"
#include "support/live_match.hpp"
#include "support/stored_reminders.hpp"

// What reminders learn from the sidecar's frames: the way from a frame to the condition, for every kind that asks about
// the map.
namespace tarnivel::coach {
namespace {

struct Way {
    MapPoint from, to;  // within the scene's 40 seconds
    // Runs in a straight line as part goes from 0 to 1: halfway from {900, 900} to {7000, 7000}
    // she is at {3950, 3950}. Equal ends make her stand still.
    MapPoint at(double part) const { return {from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part}; }
};

// Ahri goes her way, and Nocturne may hide. Vi waits near the dragon, Lulu is at home; Camille is far up in our half of
// the top lane, Zed in his, Leona in the middle of the bottom, and nobody sees Ashe.
struct SeenMatch : WatchedMatch {
    SeenMatch() {
        evidence = parsed(R"({"myLaneAssignments": {"TOP": "Garen", "JUNGLE": "Vi", "MID": "Ahri", "ADC": "Jinx",
                                                    "SUPPORT": "Lulu"},
                              "enemyLaneAssignments": {"TOP": "Camille", "JUNGLE": "Nocturne", "MID": "Zed",
                                                       "ADC": "Ashe", "SUPPORT": "Leona"}})");
    }

    Json frame(MapPoint ahri, double part, bool hides) const {
        Json icons = Json::array();
        const auto show = [&](const char* champion, double x, double y, Json lane = {}) {
            icons.push(Json::object({{"champion", champion},
                                     {"semantic", std::move(lane)},
                                     {"confidence", 0.9},
                                     {"game_coord", Json::object({{"x", x}, {"y", y}, {"xy_valid", true}})}}));
        };
        show("Ahri", ahri.x, ahri.y);
        show("Garen", 1300, 6000);
        show("Vi", 9000, 5000);
        show("Jinx", 12000, 1500);
        show("Lulu", 1000, 1000);
        // Camille's is the one icon that brings a lane and a progress along; the others have
        // nothing but their coordinates.
        show("Camille", 1200, 8000, parsed(R"({"lane_code": "top", "progress": 0.3})"));
        show("Zed", 9500, 9500);
        show("Leona", 13000, 1800);
        // Nocturne turns up from second 5 on, as 4/40 isn't above 0.1. Before that, or for the
        // whole scene if he hides, his icon is simply missing.
        if (!hides && part > 0.1) show("Nocturne", 9600, 5600);
        Json seen = parsed(R"({"degraded": false,
            "teammate_hud": {"slots": [{"confidence": 0.9, "hp_ratio": 0.3}, {}, {}, {}]},
            "minimap_waves": {"available": true, "by_side": {"blue": {
                "mid": {"source": "dots", "meet": 0.7, "ally_front": 0.69, "enemy_front": 0.71}}}}})");
        seen.set("minimap_champions", std::move(icons));
        // Bot's wave slides from 0.6 to 0.4 and passes the middle at second 20, which makes it a
        // moving one. Mid's stands still at 0.7, for the case that asks for a wave on their side.
        const double meet = 0.6 - 0.2 * part;
        seen.member("minimap_waves")
            .member("by_side")
            .member("blue")
            .set("bot",
                 Json::object({{"source", "dots"}, {"meet", meet}, {"ally_front", meet}, {"enemy_front", meet}}));
        return seen;
    }

    // Whether the condition comes to hold while the scene is played
    bool holds(const char* condition, const Way& ahri, bool nocturne_hides) {
        rules = Json::array({stored_rule()});
        rules.item(0).set("conditions", Json::array({parsed(condition)}));
        ReminderEngineState state;
        SightingsMemory sightings;
        for (int second = 0; second <= 40; ++second) {
            // Game clock, wall clock and snapshot go forward together, one second a step from 600
            // s on. If one of them stood still, ages and holding times would no longer fit each
            // other.
            game_time = 600 + second;
            now_ms = moment + static_cast<std::uint64_t>(second) * 1000;
            snapshot.member("gameData").set("gameTime", game_time);
            const double part = second / 40.0;
            const Json seen = frame(ahri.at(part), part, nocturne_hides);
            receipt = evidence::build_visual_evidence_record(
                {.observation = sidecar::sidecar_map_evidence({seen, now_ms, now_ms}, "Ahri", evidence),
                 .status = "ready",
                 .source_frame_id = std::to_string(second),
                 .observed_at_ms = now_ms,
                 .captured_at_ms = now_ms,
                 .generated_at_ms = now_ms,
                 .source_available = true});
            // Positions are bound on a copy, which feeds the memory, while the facts get the
            // record as it was. The memory has to take in this second before the facts are built
            // from it, or they would lag a frame behind.
            Json bound = receipt;
            const LiveMatch match = live_match(snapshot);
            evidence::build_map_position_evidence(bound, evidence, {}, match);
            remember_moment(sightings, "7001", match, bound, now_ms);
            readings = build_battlefield_facts(sightings,
                                               {read_match_with_lanes(snapshot, evidence), evidence,
                                                match_role_named(role), game_time, now_ms, "7001"},
                                               receipt);
            const auto told =
                ask([&](const ConditionContext& context) { return evaluate_reminder_rules(state, context.pass); });
            // A rule may hold without giving a notice, so the noted match counts as well. The
            // first second in which either is true ends the scene.
            const auto held = state.last_match.find("r1");
            if (!told.empty() || (held != state.last_match.end() && held->second)) return true;
        }
        return false;
    }
};

TEST(SeenMatch, RemindsOfWhatIsOnTheMap) {
    const Way at_dragon{{9000, 5500}, {9000, 5500}}, at_zed{{9400, 9400}, {9400, 9400}}, home{{900, 900}, {900, 900}},
        out{{900, 900}, {7000, 7000}}, at_turret{{8900, 8400}, {8900, 8400}},
        at_enemy_base{{13000, 13000}, {13000, 13000}};
    struct Case {
        const char* condition;
        Way ahri;
        bool nocturne_hides = false;
    };
    // Ashe is nowhere on the map, so one enemy is unseen in any case, and Nocturne's hiding makes
    // the two that enemy_unseen_count wants. enemy_jungler_unseen asks for 120 s in a scene of 40,
    // so a jungler who wasn't seen once must count as missing from before its beginning.
    const Case cases[] = {
        {R"({"kind": "self_area", "area": "lower_half"})", at_dragon},
        {R"({"kind": "self_left_home"})", out},
        {R"({"kind": "self_travel", "target": "dragon", "seconds": 20})", at_dragon},
        {R"({"kind": "base_area", "team": "enemy", "position": "self", "compare": "gte"})", at_enemy_base},
        {R"({"kind": "near_enemy_structure", "team": "enemy", "position": "self", "compare": "gte"})", at_turret},
        {R"({"kind": "nearby_count", "metric": "allies", "value": 1, "team": "my", "position": "self", "compare": "gte"})",
         at_dragon},
        {R"({"kind": "local_count", "compare": "enemy_minus_ally_gte", "horizonSeconds": 10, "value": 1})", at_zed},
        {R"({"kind": "lane_wave", "lane": "self", "state": "their_side", "holdSeconds": 5})", home},
        {R"({"kind": "wave_moving", "lane": "bot", "state": "toward_us"})", home},
        {R"({"kind": "lane_over_river", "side": "enemy", "lane": "top", "holdSeconds": 5, "selfNearby": false})", home},
        {R"({"kind": "ally_area", "position": "JUNGLE", "area": "lower_half"})", home},
        {R"({"kind": "ally_lane_state", "position": "SUPPORT", "metric": "home", "value": 0})", home},
        {R"({"kind": "ally_lane_state", "position": "TOP", "metric": "health", "value": 40})", home},
        {R"({"kind": "objective_reach", "objective": "dragon", "seconds": 10, "count": 2})", at_dragon},
        {R"({"kind": "enemy_role_unseen", "team": "enemy", "position": "ADC", "seconds": 15})", home},
        {R"({"kind": "enemy_unseen_count", "compare": "gte", "value": 2, "seconds": 30})", home, true},
        {R"({"kind": "enemy_sighted_area", "area": "lower_half", "compare": "gte", "value": 2, "withinSeconds": 20})",
         home},
        {R"({"kind": "enemy_jungler_seen", "area": "any", "withinSeconds": 30})", home},
        {R"({"kind": "enemy_jungler_reach", "target": "dragon", "seconds": 20, "maxAge": 30})", home},
        {R"({"kind": "enemy_jungler_unseen", "seconds": 120})", home, true},
    };
    for (const Case& c : cases) EXPECT_TRUE(SeenMatch().holds(c.condition, c.ahri, c.nocturne_hides)) << c.condition;
    // Ahri and Vi stand close to the dragon, which was enough for a count of 2 above. A third
    // isn't near: Jinx is down the bottom lane, Lulu at home and Garen in the top lane.
    EXPECT_FALSE(SeenMatch().holds(R"({"kind": "objective_reach", "objective": "dragon", "seconds": 10, "count": 3})",
                                   at_dragon, false));
    // The same condition holds above when he shows himself, so it is his icon that decides and not
    // the mere knowledge of who the jungler is.
    EXPECT_FALSE(
        SeenMatch().holds(R"({"kind": "enemy_jungler_seen", "area": "any", "withinSeconds": 30})", home, true));
}

}
}
