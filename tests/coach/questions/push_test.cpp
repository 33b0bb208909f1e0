/*
 * Checks the advice on whether to push a lane, at two depths. The Pushes tests change a whole
 * match and ask answer_push_wave, so they also cover how lane, wave, sightings and the next
 * monster are drawn from it. The PushRules cases skip that step and hand answer_push_question a
 * question filled in by hand, to pin which numbered rule answers and with what stance. GoogleTest
 * builds a new fixture for each test, so a changed match never carries over.
 */
#include <gmock/gmock.h>
#include "coach/questions/pushes/push_answer.hpp"
#include "coach/questions/pushes/push_verdict.hpp"
#include "question_match.hpp"

namespace tarnivel::coach {
namespace {

struct Pushes : testing::Test, QuestionMatch {
    LiveAnswer ask(std::string_view lane = "own", std::string_view locale = "en-US") const {
        return answer_push_wave(context, lane, locale);
    }
};

TEST_F(Pushes, UseThatTheOpponentIsDead) {
    set(7, R"({"isDead": true, "respawnTimer": 30.0})");
    // Player 7 is Syndra, who shares the middle position with player 2, so hers is the opponent's
    // death.
    EXPECT_EQ(ask().voice_line(), "Push. Your opponent respawns in 30s.");
    EXPECT_EQ(ask("own", "zh-CN").voice_line(), "推，对手30秒后才复活。");
    EXPECT_EQ(ask().evidence["matchedRule"], Json(5));
    set(2, R"({"isDead": true, "respawnTimer": 12.5})");
    // Syndra is still dead from the first change, yet the player's own respawn is told first.
    EXPECT_EQ(ask().copy_id, "live_question.push.respawn");
}

TEST_F(Pushes, AskForTheLaneOfAJungler) {
    // A jungler has no lane for the default "own" to stand for, so one must be named.
    context.lcu_cycle.role = MatchRole::jungle;
    EXPECT_EQ(ask().copy_id, "live_question.push.lane_missing");
    EXPECT_EQ(ask("top").evidence["lane"], Json("top"));
    EXPECT_EQ(ask("bottom lane").evidence["lane"], Json("bot"));
}

TEST_F(Pushes, LeadToWhatAppearsSoon) {
    at(440);
    waves(0.7, 0.5, 0.3);
    EXPECT_THAT(ask().situation, testing::EndsWith("; grubs spawn in 40s"));
    document.member("gameData").set("mapNumber", 12);  // where there are none
    // Without this the context would keep the match as it was read on map 11.
    read();
    EXPECT_NE(ask().stance, "push_resource");
    EXPECT_THAT(ask().situation, testing::Not(testing::HasSubstr("grubs")));
}

// An enemy who was seen 25 seconds ago counts neither as unseen nor as away.
TEST_F(Pushes, CountWhoIsAway) {
    const auto seen = [&](const char* champion, double ago) {
        // What is stored is the time of the sighting, not its age: 25 seconds ago at 700 is 675.
        context.sightings.enemies[champion] = {context.game_time - ago, {12000, 3000}, "lower"};
    };
    seen("darius", 25);
    seen("leesin", 5);
    seen("syndra", 31);
    const Json facts = ask("top").evidence;
    // Syndra, seen 31 seconds ago, and Caitlyn and Nautilus, never seen, make 3. Lee Sin, seen 5
    // seconds ago in the lower half, is the one opposite the top lane.
    EXPECT_EQ(facts["missingEnemies"], Json(3));
    EXPECT_EQ(facts["enemiesOpposite"], Json(1));
}

TEST_F(Pushes, SayWhyAWaveIsNotSeen) {
    set(5, R"({"championName": "Ornn", "rawChampionName": "game_character_displayname_Ornn"})");  // neither stronger
    at(350);
    // With all five seen a second ago, no enemy counts as missing. waves() isn't called, which
    // leaves the wave unknown.
    for (const char* champion : {"ornn", "leesin", "syndra", "caitlyn", "nautilus"})
        context.sightings.enemies[champion] = {context.game_time - 1, {7000, 8000}, "mid"};
    const LiveAnswer answer = ask("top");
    EXPECT_EQ(answer.voice_line(), "Cannot judge. The wave is not visible.");
    EXPECT_EQ(answer.unknowns, std::vector<std::string>{"lane_wave_unavailable"});
}

struct PushCase {
    const char* name;
    int rule;
    const char* action;
    std::function<void(PushQuestion&)> change;
};
struct PushRules : testing::TestWithParam<PushCase> {};

TEST_P(PushRules, ComeInTheirOrder) {
    // The common start of the cases: what a case doesn't change comes from here.
    PushQuestion question{.lane = "top", .locale = "en-US", .health = 0.9, .gold = 100, .game_time = 700};
    question.wave.is_available = true;
    question.wave.push = "ally";
    question.has_teleport = true;
    GetParam().change(question);
    const LiveAnswer answer = answer_push_question(question);
    EXPECT_EQ(answer.evidence["matchedRule"], Json(GetParam().rule)) << answer.spoken;
    // Checked beside the number because one rule can give different stances: 14 gives "hold" for a
    // jungler seen here 20.5 seconds ago and "push" for a dead one.
    EXPECT_EQ(answer.stance, GetParam().action);
}

JunglerSighting seen_jungler(JunglerSighting::Relation where, double seconds) {
    return {JunglerSighting::Kind::seen, "upper", where, seconds};
}

INSTANTIATE_TEST_SUITE_P(
    All, PushRules,
    testing::Values(
        PushCase{"low_health", 2, "hold", [](PushQuestion& q) { q.health = 0.29; }},
        PushCase{"jungler_here", 3, "retreat",
                 [](PushQuestion& q) {
                     // 20 seconds with the wave at the enemy turret meets rule 3; the next case,
                     // at 20.5 and with the wave's place untouched, falls through to 14.
                     q.jungler = seen_jungler(JunglerSighting::Relation::this_side, 20);
                     q.wave.at = LaneWaveReading::At::enemy_turret;
                 }},
        PushCase{"jungler_was_here", 14, "hold",
                 [](PushQuestion& q) { q.jungler = seen_jungler(JunglerSighting::Relation::this_side, 20.5); }},
        PushCase{"under_the_tower", 4, "clear_first",
                 [](PushQuestion& q) { q.wave.at = LaneWaveReading::At::ally_turret; }},
        PushCase{"stronger_opponent", 6, "hold", [](PushQuestion& q) { q.opponent_is_stronger = true; }},
        PushCase{"monster_soon", 7, "push_resource",
                 [](PushQuestion& q) {
                     q.next_here = PushQuestion::Spawn{"herald", 61};
                 }},
        PushCase{"gold", 8, "recall", [](PushQuestion& q) { q.gold = 1300; }},
        PushCase{"unseen", 9, "hold",
                 [](PushQuestion& q) {
                     // A dead jungler alone gives 14 and "push", as the last case shows; two
                     // unseen enemies come before that.
                     q.unseen_enemies = 2;
                     q.jungler.kind = JunglerSighting::Kind::dead;
                 }},
        PushCase{"danger", 15, "hold",
                 [](PushQuestion& q) {
                     q.danger = PushQuestion::Danger::outmatched;
                     q.stake = "baron";
                 }},
        PushCase{"enemies_away", 10, "push",
                 [](PushQuestion& q) {
                     q.game_time = 1200;
                     q.enemies_elsewhere = 3;
                 }},
        PushCase{"no_teleport", 11, "group",
                 [](PushQuestion& q) {
                     q.has_teleport = false;
                     q.next_elsewhere = PushQuestion::Spawn{"dragon", 60};
                 }},
        PushCase{"jungler_away", 12, "push",
                 [](PushQuestion& q) { q.jungler = seen_jungler(JunglerSighting::Relation::other_side, 3); }},
        PushCase{"plates", 13, "push_out",
                 [](PushQuestion& q) {
                     q.wave.at = LaneWaveReading::At::enemy_turret;
                     q.jungler = {.kind = JunglerSighting::Kind::unseen, .half = {}, .seconds = 45};
                 }},
        PushCase{"jungler_dead", 14, "push", [](PushQuestion& q) { q.jungler.kind = JunglerSighting::Kind::dead; }}),
    [](const auto& each) { return each.param.name; });

}
}
