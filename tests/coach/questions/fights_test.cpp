/*
 * Checks what the player hears when he asks whether to join a fight or walk to a monster. The
 * first half places people on the map, feeds kills into the fight clock and follows a question
 * from there to travel times, to who can reach a place and to a verdict. The second half skips the
 * map and gives the trip advice a finished situation with its tables. In both, a verdict comes out
 * only when the table behind it carries its proof, so the tests build proven tables by hand and
 * then spoil one detail at a time.
 */
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/fights/arrival_rules.hpp"
#include "coach/questions/fights/fight_arrival.hpp"
#include "coach/questions/fights/trip_brief.hpp"
#include "coach/questions/match_facts.hpp"
#include "question_match.hpp"

namespace tarnivel::coach {
namespace {

// The same 700 seconds that the fight tests pass as game time. It serves both as the moment of the
// question and as the age of the facts, so the facts are never stale.
constexpr std::uint64_t now_ms = 700'000;

// 64 characters is the length of a SHA-256 in hex. One value stands in all the tables, so that
// everything that refers to a digest agrees.
const std::string digest(64, 'a');

// The player stands in the middle lane. Everybody else is seen where a test puts him.
struct Fights : testing::Test, QuestionMatch {
    Fights() { ally("ahri", {7000, 7000}); }

    // The sighting gets the clock of the moment of this call. A test that moves the clock has to
    // place its allies again afterwards, as the first one does with Ahri.
    void ally(const char* champion, MapPoint at) {
        context.sightings.allies[champion] = {.last = {context.game_time, at}};
    }
    // An age of 3 puts the sighting three seconds before the present clock. The half of the map is
    // "lower" for everybody, whatever the coordinates, so tests should lean on the point and not
    // on the half.
    void enemy(const char* champion, MapPoint at, double age = 0) {
        context.sightings.enemies[champion] = {context.game_time - age, at, "lower"};
    }
    void kills(const char* events) {
        happened(events);
        // The clock reads the new events from the match and takes the places of the dead from the
        // sightings. Later questions about a fight see only what was stored here, so whoever dies
        // must be placed before kills is called.
        update_fight_clock(context.sightings, context.match());
    }
    Json ask(const char* plan_text, std::string_view locale = "en-US") {
        const Json plan = parsed(plan_text), facts = build_live_match_facts(context, now_ms, now_ms);
        return answer_question({context, plan, facts, "7:1000", locale, 2, now_ms}).value();
    }
};

TEST_F(Fights, AreToldByFacts) {
    at(360);
    ally("ahri", {7000, 7000});
    // Jinx and Thresh stand in the bottom lane, which is why the answer about bot counts two
    // allies and the one about top names none.
    ally("jinx", {12000, 2600});
    ally("thresh", {12500, 2300});
    set(5, R"({"isDead": true, "respawnTimer": 20.0})");
    const Json answer = ask(R"({"family": "participation_brief", "destination": "top"})");
    EXPECT_EQ(text_of(answer["voiceLine"]), "Top lane takes 24 seconds.");
    EXPECT_THAT(std::string(text_of(answer["caption"])), testing::HasSubstr("Darius is dead, respawns in 20 seconds."));
    EXPECT_EQ(answer["evidence"]["source"], Json("native_participation_facts"));
    // Without a proven table there is no conclusion. The answer then keeps to facts: the way, who
    // is near and who is dead.
    EXPECT_EQ(answer["evidence"]["participationV2"]["conclusion"], Json());
    enemy("leesin", {2400, 12400}, 1);
    EXPECT_THAT(std::string(text_of(ask(R"({"family": "participation_brief", "destination": "top"})")["caption"])),
                testing::HasSubstr("Lee Sin was seen 1 second ago in "));
    const Json there = ask(R"({"family": "participation_brief", "destination": "bot"})");
    EXPECT_EQ(text_of(there["voiceLine"]), "Bot lane takes 24 seconds. 2 allies there.");
    EXPECT_EQ(text_of(ask(R"({"family": "participation_brief", "destination": "bot"})", "zh-CN")["voiceLine"]),
              "下路要24秒，那边我方2人。");
}

TEST_F(Fights, AtAMonsterThatAppearsSoonAreAboutTheMonster) {
    // The first dragon comes at 300, so it is 50 seconds away, and the question about a place is
    // answered as one about the monster.
    at(250);
    const Json answer = ask(R"({"family": "participation_brief", "destination": "dragon"})");
    EXPECT_EQ(answer["kind"], Json("participation_brief"));
    EXPECT_EQ(answer["evidence"]["source"], Json("native_participation_objective"));
    EXPECT_EQ(answer["evidence"]["askedObjective"], Json("dragon"));
}

constexpr const char* two_kills = R"([
    {"EventID": 3, "EventName": "ChampionKill", "EventTime": 690.0, "KillerName": "P8", "VictimName": "P3", "Assisters": []},
    {"EventID": 4, "EventName": "ChampionKill", "EventTime": 696.0, "KillerName": "P4", "VictimName": "P8", "Assisters": []}])";

TEST_F(Fights, AreKillsCloseTogether) {
    // Jinx dies at 690, so her place is the one of 689.5. The point of 691 is from after her death
    // and must not count. With Caitlyn at (12400, 3400) the centre is the mean of both: (12000 +
    // 12400) / 2 = 12200 and (3200 + 3400) / 2 = 3300.
    context.sightings.anchors.ally_history["jinx"] = {{688, {12000, 3000}}, {689.5, {12000, 3200}}, {691, {1, 1}}};
    enemy("caitlyn", {12400, 3400}, 5);
    kills(two_kills);
    const auto fight = current_fight(context.sightings.fights, 700);
    ASSERT_TRUE(fight);
    EXPECT_EQ(fight->deaths, 2u);
    EXPECT_EQ(fight->centre, (MapPoint{12200, 3300}));
    // 700 - 690, from Jinx's death. The later kill at 696 was an enemy and doesn't shorten this.
    EXPECT_EQ(fight->last_ally_death_age, 10);
    EXPECT_TRUE(fight_near(context.sightings.fights, {12000, 2500}, 700).fight);
    // No fight at a place and not knowing are different results. Here the kills are understood and
    // the far corner is simply quiet, so is_known stays true; after the event without a number it
    // turns false even beside the fight.
    EXPECT_FALSE(fight_near(context.sightings.fights, {2000, 12000}, 700).fight);
    EXPECT_TRUE(fight_near(context.sightings.fights, {2000, 12000}, 700).is_known);
    // At 712 the last kill is 16 seconds old, while at 700 it was 4.
    EXPECT_FALSE(current_fight(context.sightings.fights, 712)) << "it is over";

    const Json answer =
        ask(R"({"family": "participation_brief", "destination": "fight", "participationIntent": "reach"})");
    const Json& assessment = answer["evidence"]["participationV2"];
    EXPECT_EQ(assessment["detail"]["fight"]["deaths"], Json(2));
    EXPECT_EQ(assessment["arrival"]["target"], parsed("[12200.0, 3300.0]"));

    // An event without its number: nobody knows any more which kills were counted.
    kills(R"([{"EventName": "ChampionKill", "EventTime": 699.0, "KillerName": "P8", "VictimName": "P3"}])");
    EXPECT_FALSE(current_fight(context.sightings.fights, 700));
    EXPECT_FALSE(fight_near(context.sightings.fights, {12000, 2500}, 700).is_known);
}

TEST_F(Fights, TooFarAwayAreTooLateOnceThatIsProven) {
    enemy("caitlyn", {12400, 3400}, 5);
    kills(two_kills);
    ally("ahri", {1500, 12500});
    // The one cell fits the fight as it stands at 700: two deaths, and 700 - 690 = 10 seconds
    // since the first. It gives the fight at most 8 more seconds by its upper bound, and Ahri
    // needs 48 from the far side of the map, so she comes too late.
    Json weights = parsed(R"({"schema_version": "participation_v2_weights_v1", "status": "validated", "enabled": true,
        "models": {"fight_remaining": {"cells": [
            {"phase": "early", "deaths": 2, "elapsed_s": 10, "p20_remaining_s": 0.0, "p80_remaining_s": 8.0}]}},
        "mixed_validation": {"schema_version": "participation_v3_mixed_validation_v1",
            "method_version": "participation_v3_mixed_method_v2", "provenance": {}},
        "conclusion_gates": {"arrival_too_late": {"enabled": true, "status": "validated",
            "scope": "already_fighting_only", "validation_version": "participation_v3_mixed_validation_v1",
            "mixed_gate": {"status": "met", "n": 56, "correct": 56, "precision": 1.0, "harmful_errors": 0,
                "harmful_applicable": true, "counting_unit": "fight", "selection": "earliest_evaluable",
                "unique_games": 36, "origin_strata": {"current": {"n": 0, "correct": 0, "harmful_errors": 0},
                                                      "memory": {"n": 56, "correct": 56, "harmful_errors": 0}}}}}})");
    Json& report = weights.member("mixed_validation");
    report.set("report_sha256", digest);
    for (const char* key : {"official_inputs_sha256", "recognition_summary_sha256", "recognition_records_sha256",
                            "method_sha256", "models_sha256"})
        report.member("provenance").set(key, digest);
    // A reference into weights, not a copy: setting n through it further down changes the tables
    // that the next assessment gets.
    Json& gate = weights.member("conclusion_gates").member("arrival_too_late");
    gate.set("evidence_sha256", digest);
    gate.set("models_sha256", digest);

    const Json plan = parsed(R"({"destination": "fight", "participationIntent": "reach"})"),
               facts = build_live_match_facts(context, now_ms, now_ms);
    const FightQuestion question{context, facts, plan, "en-US", now_ms};
    const Json assessment = assess_fight_arrival(question, KnownPlaces(question), weights);
    EXPECT_EQ(assessment["conclusion"], Json("arrival_too_late")) << assessment.to_text();
    EXPECT_EQ(arrival_lines(assessment, "en-US")->voice_line, "You will arrive late; you need 48 seconds to arrive.");
    EXPECT_EQ(arrival_lines(assessment, "zh-CN")->voice_line, "来不及，你要48秒才到。");

    // The gate is meant for fights already going on, and with false as the last argument it stays
    // shut. For arrival_in_time the weights hold no gate at all, and a missing gate counts as
    // shut.
    EXPECT_FALSE(arrival_gate_for(weights, "arrival_too_late", false).is_open);
    EXPECT_FALSE(arrival_gate_for(weights, "arrival_in_time", true).is_open);
    // The way and the fight are the same as before. Only the count behind the gate has shrunk, and
    // that alone takes the conclusion away.
    gate.member("mixed_gate").set("n", 29);
    EXPECT_EQ(assess_fight_arrival(question, KnownPlaces(question), weights)["conclusion"], Json());
    EXPECT_FALSE(arrival_gate(fight_arrival_weights(), "arrival_too_late").is_open) << "as shipped";
}

// Who could be there counts, and who surely is; what isn't known of somebody never rules him out.
TEST_F(Fights, KnowWhoCanReachAPlace) {
    // Darius is seen this moment and close, so he surely can come. Lee Sin's sighting at the same
    // point is 3 seconds old, which makes him possible but not sure. Syndra is too far away, and
    // Caitlyn is dead for 30 seconds, longer than the 20 asked about. Nautilus was never seen and
    // stays possible.
    enemy("darius", {9000, 5000});
    enemy("leesin", {9000, 5000}, 3);
    enemy("syndra", {1000, 13500});
    set(8, R"({"isDead": true, "respawnTimer": 30.0})");
    ally("jinx", {10000, 3000});
    set(4, R"({"items": [{"count": 1, "displayName": "A strange thing"}]})");
    // Thresh stands where Jinx does, yet only she is sure: his unknown item leaves him among the
    // unsure, together with Garen and Vi, who were never placed.
    ally("thresh", {10000, 3000});
    const Json facts, plan;
    const FightQuestion question{context, facts, plan, "en-US", now_ms};
    const PointReach reach = point_reach(question.whereabouts(), {9945, 4312}, 20);
    EXPECT_THAT(reach.allies, testing::ElementsAre(2, 3));
    EXPECT_THAT(reach.unsure_allies, testing::ElementsAre(0, 1, 4));
    EXPECT_THAT(reach.enemies, testing::ElementsAre(5));
    EXPECT_THAT(reach.possible_enemies, testing::ElementsAre(5, 6, 9)) << "9 was never seen";
    // 20 seconds was accepted just above, so it is the point that is refused here. The reason is
    // the first entry among the unknowns.
    EXPECT_EQ(point_reach(question.whereabouts(), {14821, 0}, 20).unknowns.front(), "invalid_point_or_time");
}

TEST(FightArrivals, AreHeldAgainstWhoComesFirst) {
    // The last number is the margin. 10 against 15 leaves exactly 5 and is in time, 10 against 14
    // leaves 4 and decides nothing, and 20 against 15 is 5 behind, which is told as a lag.
    EXPECT_EQ(arrival_before(10, 15, 5)->code, "arrival_in_time");
    EXPECT_FALSE(arrival_before(10, 14, 5));
    EXPECT_EQ(arrival_before(20, 15, 5)->kind, "arrivalLagSec");
    // Arriving after 3 seconds is within the 4 that the fight surely lasts. 5 lies between 4 and
    // 9, where it could be over or not, so nothing is said, and without any bounds nothing is said
    // either.
    EXPECT_EQ(arrival_during(3, {.surely = 4, .at_most = 9, .elapsed = 2})->kind, "remainingP20Sec");
    EXPECT_FALSE(arrival_during(5, {.surely = 4, .at_most = 9, .elapsed = 2}));
    EXPECT_FALSE(arrival_during(5, {}));
}

// Tables in which everything has been proven
struct Trips : testing::Test {
    Trips() {
        gates = parsed(R"({"schema_version": "participation_v4_gates_v1", "status": "validated", "enabled": true,
            "conclusion_gates": {"first_two_dragons": {}}, "mixed_validation": {
                "schema_version": "participation_v4_mixed_validation_v1",
                "method_version": "participation_v4_mixed_method_v2", "provenance": {}}})");
        gates.member("mixed_validation").set("report_sha256", digest);
        for (const char* key :
             {"official_inputs_sha256", "recognition_records_sha256", "value_table_sha256", "method_sha256"})
            gates.member("mixed_validation").member("provenance").set(key, digest);
        // Every call has a gate of its own, so a test can shut one and leave the others open.
        for (const char* call : {"go", "not_needed", "dont_go", "too_late", "even"}) {
            Json gate = parsed(R"({"enabled": true, "status": "validated",
                "validation_version": "participation_v4_mixed_validation_v1", "mixed_gate": {"status": "met",
                "n": 100, "correct": 95, "precision": 0.95, "harmful_errors": 0, "counting_unit": "resource_cycle",
                "selection": "earliest_evaluable", "unique_games": 40}})");
            // The string_view makes this compare the letters; two bare char pointers would compare
            // addresses.
            gate.member("mixed_gate").set("harmful_applicable", std::string_view(call) != "even");
            gate.set("evidence_sha256", digest);
            // Ties the gate to one table of values. The tables of these tests carry the same
            // digest, and a different one shuts the gate.
            gate.set("value_table_sha256", digest);
            gates.member("conclusion_gates").member("first_two_dragons").set(call, std::move(gate));
        }
    }
    std::string verdict() const {
        const auto brief = trip_brief(trip, {values, gates, digest}, "en-US");
        return brief ? fmt::format("{} {} {}", brief->call, brief->verdict, brief->step) : "nothing";
    }

    // The raw string needs its own delimiter because the text "early(<-10s)" holds a bracket
    // followed by a quote, which would end a plain one. The cell answers for the situation in
    // trip: "any" for the gold also takes its "between", while the other shared entries are equal.
    Json values = parsed(R"json({"schemaVersion": "participation_v4_value_table_v2", "enabled": true, "cells": [
        {"group": "first_two_dragons", "unitsAheadVsMaxEnemy": "0", "unitsAheadVsDefiniteEnemy": ">=+1",
         "arrivalVsSpawn": "early(<-10s)", "teamGold": "any", "position": "mid_lane",
         "enemyLaneOuterTower": "enemy_outer_standing", "level": "gold_merged", "conclusion": "go",
         "deltaWinProb": 0.0333, "interval95": [0.01, 0.05], "situations": 669}]})json");
    Json gates;
    // The monster appears in 40 seconds and he arrives in 20, so he is 20 early, which fits
    // "early(<-10s)". The situation is written out by hand: a test that changes arrival or enemies
    // leaves it as it is, and the same cell goes on matching.
    ObjectiveTrip trip{
        .objective = "dragon",
        .role = "MID",
        .spawns_in = 40,
        .lasts = 25,
        .way = 18,
        .arrival = 20,
        .allies = 3,
        .sure_enemies = 2,
        .most_enemies = 3,
        .enemies = 3,
        .situation = {"first_two_dragons", "0", ">=+1", "early(<-10s)", "between", "mid_lane", "enemy_outer_standing"}};
};

TEST_F(Trips, AreAdvisedByWhatTheyWereWorth) {
    EXPECT_EQ(verdict(), "go go_now 5");
    trip.can_push_first = true;
    EXPECT_EQ(verdict(), "go push_first 5");
    // Two enemies beside him come before the advice to push, though can_push_first is still set.
    // The call stays "go", only the verdict and its step change.
    trip.enemies_near_player = 2;
    EXPECT_EQ(verdict(), "go retreat_fact 2");
    trip.enemies_near_player = 0;
    // The monster appears at 40 and its time is up at 40 + 25 = 65. An arrival at 51 falls between
    // the two and is called even, one at 66 is past the end and too late.
    trip.arrival = 51;
    EXPECT_EQ(verdict(), "even even 6");
    trip.arrival = 66;
    EXPECT_EQ(verdict(), "too_late too_late 1");
    trip.arrival = 20;
    trip.enemies = 6;
    EXPECT_EQ(verdict(), "dont_go dont_go 3");
    // With its gate shut, "dont_go" isn't replaced by a milder call: no advice is given at all.
    gates.member("conclusion_gates").member("first_two_dragons").member("dont_go").set("enabled", false);
    EXPECT_EQ(verdict(), "nothing");
}

TEST_F(Trips, SayHowManyWillBeThere) {
    const auto line = [&](std::string_view locale) {
        return trip_brief(trip, {values, gates, digest}, locale).value();
    };
    // The 3 allies don't include the player, so it is 3 + 1 = 4 against 3.
    EXPECT_EQ(line("en-US").voice_line,
              "Go to the dragon pit now. It takes you 20 seconds and it will be at most 4 against 3.");
    EXPECT_EQ(line("zh-CN").voice_line, "现在就去龙坑，你20秒到，到了最多4打3。");
    // The cell's deltaWinProb of 0.0333 is told in points of a hundred, rounded to 3.3.
    EXPECT_THAT(line("en-US").caption,
                testing::HasSubstr("669 similar situations: those who went averaged +3.3 points"));
}

TEST_F(Trips, AreAdvisedAgainstWithTheReasonThatCounts) {
    const auto brief = [&](std::string_view locale) {
        return trip_brief(trip, {values, gates, digest}, locale).value();
    };
    trip.should_skip = true;
    trip.skip_reason = "对面打野就在这半区";
    EXPECT_EQ(brief("zh-CN").voice_line, "别去龙了，去上半区推塔或拿野，对面打野就在这半区。");
    // One ally and himself make 2 against 4. Being outnumbered now replaces the reason that was
    // handed in, which is still set.
    trip.allies = 1;
    trip.enemies = 4;
    EXPECT_EQ(brief("zh-CN").voice_line, "别去龙了，去上半区推塔或拿野，你们2人，对面最多4人。");
    EXPECT_THAT(brief("en-US").voice_line, testing::EndsWith("It will be 2 of you against at most 4."));
}

// The game doesn't always tell which role somebody plays.
TEST_F(Trips, NeverCallAnEnemyAnAlly) {
    // Neither row has a role, so the caption has to fall back on a general word. In Chinese it
    // must not be the one for a teammate.
    trip.enemy_rows = {{.role = "", .arrival = 5, .respawn = {}, .is_dead = false, .comes = true},
                       {.role = "", .arrival = 50, .respawn = 30, .is_dead = true, .comes = false}};
    EXPECT_THAT(trip_brief(trip, {values, gates, digest}, "en-US")->caption,
                testing::HasSubstr("Player arrives in 5s; Enemy player respawns in 30s."));
    EXPECT_THAT(trip_brief(trip, {values, gates, digest}, "zh-CN")->caption, testing::Not(testing::HasSubstr("队友")));
}

TEST_F(Trips, RestOnWhatWasMeasured) {
    const TripTables tables{values, gates, std::string(64, 'b')};
    EXPECT_FALSE(trip_gate(tables, "first_two_dragons", "go").is_open) << "another table";
    // A tower that isn't known matches no cell, since the cell names a certain state and not
    // "any".
    trip.situation.tower.reset();
    EXPECT_FALSE(trip_value(values, trip.situation));
    EXPECT_FALSE(are_trip_values_usable(trip_tables().values)) << "as shipped";
}

}
}
