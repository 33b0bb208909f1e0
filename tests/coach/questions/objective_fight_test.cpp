/*
 * Checks whether a team is told to fight for an objective, first from a whole match and then from
 * a question filled in by hand. ObjectiveFights changes the match and goes through
 * answer_objective_fight, so it covers how clock, deaths, sightings and waves become numbers.
 * ObjectiveAnswers sets those numbers itself and checks which answer wins when several would fit.
 * The last test covers the gates, which open a conclusion only if the record of its validation
 * holds together.
 */
#include <gmock/gmock.h>
#include "coach/questions/objectives/objective_answer.hpp"
#include "coach/questions/objectives/objective_gates.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/objectives/spoken_chinese.hpp"
#include "question_match.hpp"

namespace tarnivel::coach {
namespace {

// The same moment as the match's own clock of 700 seconds. It stays put when a test moves the
// clock with at, so the times in the answers come from the game.
constexpr std::uint64_t now_ms = 700'000;

struct ObjectiveFights : testing::Test, QuestionMatch {
    // Everything but the objective comes from the match as it stands, so each call sees the latest
    // changes.
    LiveAnswer ask(std::string_view objective, std::string_view locale = "en-US") const {
        return answer_objective_fight(context, objective, locale, now_ms);
    }
};

TEST_F(ObjectiveFights, AreJudgedByTheScoreboardWhereNobodyIsSeen) {
    // Three of five enemies stay dead for 60 seconds, longer than the dragon takes, which leaves 5
    // against 2 through the finish. Nobody has been sighted, so this count is all there is to
    // judge by.
    for (std::size_t enemy : {5u, 6u, 7u}) set(enemy, R"({"isDead": true, "respawnTimer": 60.0})");
    const LiveAnswer answer = ask("dragon");
    EXPECT_EQ(answer.copy_id, "live_question.objective.scoreboard");
    EXPECT_EQ(answer.voice_line(), "Can contest. Neither team's positions are visible.");
    EXPECT_EQ(answer.evidence["scoreboardThroughFinish"], parsed(R"({"allies": 5, "enemies": 2, "complete": true})"));
    // That the positions are missing doesn't stop the answer, but what couldn't be seen is listed
    // with it.
    EXPECT_EQ(answer.unknowns.back(), "objective_attack_observation_unavailable");
    EXPECT_EQ(ask("dragon", "zh-CN").voice_line(), "这条龙能接，人齐了快打，别追人，你们能来的人更多。");
}

// Without the map, nobody's arrival is known; that doesn't make the enemies' items better.
TEST_F(ObjectiveFights, CompareWhoLives) {
    const Json odds = ask("dragon").evidence["fightOdds"];
    // Zero means even. Unknown arrivals must not be counted as absent players, or the side with
    // fewer known ones would seem to have the worse equipment.
    EXPECT_EQ(odds["equipment"], Json(0));
    EXPECT_THAT(odds["evidence"].to_text(), testing::HasSubstr("attendees:ally=5:enemy=5"));
    EXPECT_EQ(ask("dragon").stance, "even");
    at(240);
    // One dead on each side, both back in 10 seconds. At 240 the first dragon is still 60 seconds
    // away, so they count as attending and it stays 5 against 5.
    for (std::size_t back_in_time : {0u, 5u}) set(back_in_time, R"({"isDead": true, "respawnTimer": 10.0})");
    EXPECT_THAT(ask("dragon").evidence["fightOdds"]["evidence"].to_text(),
                testing::HasSubstr("attendees:ally=5:enemy=5"));
}

TEST_F(ObjectiveFights, TakeTimeIntoAccount) {
    // The first dragon comes at 5:00: 300 - 100 = 200 seconds, told as 3 min 20s.
    at(100);
    // Here next stands for whichever objective comes next, with no name given by him.
    EXPECT_EQ(ask("next").conclusion, "Still early");
    EXPECT_EQ(ask("dragon").voice_line(), "Still early. Dragon spawns in 3 min 20s; push first.");
    EXPECT_EQ(ask("dragon", "zh-CN").voice_line(), "这条龙还有3分20秒才刷，先推线，刷新前1分钟到位。");
    // Ten seconds lie between the two answers about the grubs: at 880 they are still there but
    // about to leave, at 890 they are gone.
    at(880);
    EXPECT_EQ(ask("grubs").copy_id, "live_question.objective.despawn");
    at(890);
    EXPECT_EQ(ask("grubs").stance, "gone");
    // The map is changed in the document itself, so read() has to follow before the context knows
    // of it. Elsewhere than on the map with these objectives, the question is refused and no
    // dragon is invented.
    document.member("gameData").set("mapNumber", 12);
    read();
    EXPECT_EQ(ask("dragon").copy_id, "live_question.unsupported");
}

TEST_F(ObjectiveFights, WaitWhereASoulIsAtStake) {
    // Both dragons went to the enemies, so a third would bring them within one of the soul. The
    // second died at 620 and the next comes five minutes later, at 920, so it is up at 930.
    happened(
        R"([{"EventID": 1, "EventName": "DragonKill", "EventTime": 310.0, "KillerName": "P6", "DragonType": "Fire"},
                 {"EventID": 2, "EventName": "DragonKill", "EventTime": 620.0, "KillerName": "P6", "DragonType": "Air"}])");
    at(930);
    // Three friends are dead for 50 seconds, which leaves 2 against 5 and makes the team 5 - 2 = 3
    // short. Where less is at stake that would mean giving it up; here the advice is to wait, with
    // short as the reason.
    for (std::size_t ally : {0u, 3u, 4u}) set(ally, R"({"isDead": true, "respawnTimer": 50.0})");
    const LiveAnswer answer = ask("dragon");
    EXPECT_EQ(answer.copy_id, "live_question.objective.scoreboard_critical_wait");
    EXPECT_EQ(answer.evidence["criticalWaitReason"], Json("short"));
    EXPECT_THAT(answer.situation, testing::EndsWith("Through the finish: 2 allies and 5 enemies. Short by up to 3."));
}

TEST_F(ObjectiveFights, PreferTheHalfWhereTheLanesPush) {
    // Top and mid push, bot doesn't, so the upper half with the grubs is better than the dragon's.
    // The answer keeps what was asked and names the other one beside it.
    waves(0.7, 0.7, 0.5);
    const LiveAnswer answer = ask("dragon");
    EXPECT_EQ(answer.evidence["askedObjective"], Json("dragon"));
    EXPECT_EQ(answer.evidence["recommendedObjective"], Json("grubs"));
    EXPECT_THAT(answer.situation, testing::StartsWith("The other side has better lane priority. "));
    // With all three lanes alike neither half is better, and the recommendation must be missing
    // altogether, not repeat the dragon.
    waves(0.7, 0.7, 0.7);
    EXPECT_FALSE(ask("dragon").evidence.contains("recommendedObjective"));
}

// He rams their turret, not ours.
TEST_F(ObjectiveFights, SendTheHeraldToATurret) {
    // Herald is judged with friends seen this very second on its side of the map and enemies seen
    // 50 seconds ago at the other end. That settles the fight, so the only thing left to decide
    // the answer is the turret.
    at(950);
    // Everybody stands in the river.
    for (const char* champion : {"garen", "vi", "ahri", "jinx", "thresh"})
        context.sightings.allies[champion] = {.last = {950, {5000, 10000}}};
    for (const char* champion : {"darius", "leesin", "syndra", "caitlyn", "nautilus"})
        context.sightings.enemies[champion] = {900, {13000, 1500}, "lower"};
    // P5 is an enemy and the fallen turret is one of ours. It opens nothing for our herald, so the
    // follow-up mustn't be offered.
    happened(R"([{"EventID": 1, "EventName": "TurretKilled", "EventTime": 800.0, "KillerName": "P5",
                  "TurretKilled": "Turret_TOrder_L2_P3_1"}])");
    waves(0.7, 0.5, 0.5);
    EXPECT_NE(ask("herald").copy_id, "live_question.objective.herald_followup");
    // The same event with the sides swapped: P0 is a friend and their turret fell. Only killer and
    // turret differ from the list above.
    happened(R"([{"EventID": 1, "EventName": "TurretKilled", "EventTime": 800.0, "KillerName": "P0",
                  "TurretKilled": "Turret_TChaos_L2_P3_1"}])");
    EXPECT_EQ(ask("herald").copy_id, "live_question.objective.herald_followup");
}

// Nine ways to answer, in a fixed order
struct ObjectiveAnswers : testing::Test {
    // Rows 0 to 4 are friends and 5 to 9 enemies, and each arrives in 5 seconds. The start is a
    // dragon that takes 25 seconds, with 5 friends against 4 enemies.
    ObjectiveAnswers() {
        question.objective = "dragon";
        question.locale = "en-US";
        question.game_time = 1000;
        question.arrival.lasts = 25;
        for (std::size_t i = 0; i < 10; ++i)
            question.arrival.rows.push_back(
                {.index = i, .role = "TOP", .champion = "x", .is_ally = i < 5, .arrival = 5});
        fighters(5, 4);
    }
    // Puts the given number of each side into the fight, friends from row 0 and enemies from row
    // 5. Neither may exceed 5, or a friend's number would point at an enemy and an enemy's past
    // the last row. The lists are cleared first, so a test can call this again.
    void fighters(std::size_t allies, std::size_t enemies) {
        ArrivalModel& arrival = question.arrival;
        arrival.allies.clear();
        arrival.enemies.clear();
        for (std::size_t i = 0; i < allies; ++i) arrival.allies.push_back(i);
        for (std::size_t i = 0; i < enemies; ++i) arrival.enemies.push_back(5 + i);
        // The same enemies are certain and possible, so no doubt about their number enters the
        // answer.
        arrival.possible_enemies = arrival.enemies;
    }
    std::string code() const {
        const LiveAnswer answer = answer_objective_question(question);
        // Stance and the last part of the copy id, as in "take v2". If the id had no dot, rfind
        // gives npos, adding 1 makes it 0, and the whole id is shown.
        return fmt::format("{} {}", answer.stance, answer.copy_id.substr(answer.copy_id.rfind('.') + 1));
    }
    ObjectiveQuestion question;
};

TEST_F(ObjectiveAnswers, CountWhoCanCome) {
    EXPECT_EQ(code(), "take v2");
    fighters(4, 4);
    EXPECT_EQ(code(), "even v2");
    // Stays at -1 until it is reset further down, so the veto for baron is reached with the worse
    // equipment too. Equal numbers are even by themselves, and this one point turns them into a
    // skip.
    question.odds.equipment_points = -1;
    EXPECT_EQ(code(), "skip v2");
    EXPECT_THAT(answer_objective_question(question).spoken, testing::HasSubstr("Their arriving players have better"));
    fighters(3, 5);
    EXPECT_EQ(code(), "skip veto");
    question.objective = "baron";
    // 5 against 4 was enough for a dragon above, but with baron and the worse equipment it is
    // vetoed.
    fighters(5, 4);
    EXPECT_EQ(answer_objective_question(question).evidence["veto"], Json("V5"));
    fighters(5, 3);
    question.odds.equipment_points = 0;
    EXPECT_EQ(answer_objective_question(question).spoken, "Can contest. 5 versus 3 through the finish.");
}

TEST_F(ObjectiveAnswers, FightForWhatDecides) {
    // Each step adds a condition and keeps the ones before it, so each expected code also shows
    // that it outranks the last. Swapping the order in which they are judged breaks one of these
    // lines.
    question.enemy_dragons = 2;
    EXPECT_EQ(code(), "contest v2");
    question.odds.level_points = -2;
    EXPECT_EQ(code(), "skip critical_wait");
    // Leaves 1010 - 1000 = 10 seconds for a dragon that takes 25, so nothing about levels or
    // dragons matters any more.
    question.leaves_at = 1010;
    EXPECT_EQ(code(), "late despawn");
    question.objective = "grubs";
    EXPECT_EQ(code(), "late single_grub");
    question.is_gone = true;
    EXPECT_EQ(code(), "gone gone");
}

// An elder dragon gives nobody a soul, however many dragons the enemies have.
TEST_F(ObjectiveAnswers, SpeakOfASoulOnlyWhereOneIsAtStake) {
    question.locale = "zh-CN";
    question.enemy_dragons = 3;
    // Joins the full sentence and the short one. The first has to be copied before
    // speak_short_chinese, which writes over answer.spoken.
    const auto spoken = [&] {
        LiveAnswer answer = answer_objective_question(question);
        const std::string whole = answer.spoken;
        speak_short_chinese(answer, question);
        return whole + answer.spoken;
    };
    EXPECT_THAT(spoken(), testing::HasSubstr("对面拿了就是龙魂，先站好视野"));
    question.objective = "elder";
    // The same two counts that matter for an ordinary dragon, so the silence about 龙魂 comes from
    // the objective and not from a low count.
    for (const int dragons : {2, 3}) {
        question.enemy_dragons = dragons;
        EXPECT_THAT(spoken(), testing::Not(testing::HasSubstr("龙魂"))) << dragons;
    }
}

TEST_F(ObjectiveAnswers, HaveSentencesThatBeginWithACapital) {
    // Row 0 is the player whose role is TOP. His note follows a full stop, so the role must be
    // told as Top, while the part after the semicolon goes on in small letters.
    question.arrival.rows[0].sighting_age = 12;
    EXPECT_THAT(answer_objective_question(question).situation,
                testing::AllOf(testing::StartsWith("Dragon is up; "),
                               testing::HasSubstr(". Top uses a 12-second-old position. ")));
}

TEST_F(ObjectiveAnswers, DontSayThatWhatIsGoneIsThere) {
    question.objective = "herald";
    // Leaving at exactly the present second already counts as gone. is_gone isn't set, so the
    // answer has to see it from the time.
    question.leaves_at = 1000;
    EXPECT_THAT(answer_objective_question(question).situation, testing::StartsWith("Herald is gone; "));
    question.objective = "grubs";
    EXPECT_EQ(answer_objective_question(question).spoken, "Too late. Grubs are gone.");
    question.locale = "zh-CN";
    EXPECT_THAT(answer_objective_question(question).situation, testing::StartsWith("巢虫已经没了；"));
}

TEST_F(ObjectiveAnswers, LeaveWithOneGrub) {
    question.objective = "grubs";
    question.locale = "zh-CN";
    // 12 seconds are left and the whole group takes 25, but that is enough for one grub, which
    // only this objective allows.
    question.leaves_at = 1012;
    LiveAnswer answer = answer_objective_question(question);
    speak_short_chinese(answer, question);
    EXPECT_EQ(answer.spoken, "这波虫子来不及全拿，先拿一只就走，整组打不完。");
}

TEST_F(ObjectiveAnswers, AreUnsureOfWhomTheyOnlyRemember) {
    // One of the five friends is now an estimate. That takes the 5 against 4 from take to even,
    // just as if only four were sure to come.
    question.arrival.rows[0].source = "ally_motion_estimate";
    EXPECT_EQ(code(), "even v2");
    // Doubt can be used: with a wave to push first, building a lead replaces the even fight.
    question.may_push_first = true;
    EXPECT_EQ(code(), "build_lead build_lead");
    EXPECT_EQ(answer_objective_question(question).evidence["leadAction"]["id"], Json("push_near_lanes"));
}

TEST(ObjectiveGates, OpenOnlyForWhatWasProved) {
    // 64 characters from the hexadecimal digits, the length of a SHA-256 sum. The same digest
    // fills each place where the record wants one.
    const std::string digest(64, 'a');
    // Doubled braces are how fmt writes a single one, and {0} puts in the digest each time. The
    // numbers agree with each other: 38 correct of 40 is the precision of 0.95.
    const Json proved = parsed(fmt::format(R"({{"schema_version": "objective_v2_gates_v1", "enabled": true,
        "status": "validated", "mixed_validation": {{"schema_version": "objective_v2_mixed_validation_v1",
            "method_version": "objective_v2_mixed_method_v1", "report_sha256": "{0}", "provenance": {{
            "official_inputs_sha256": "{0}", "recognition_records_sha256": "{0}", "missingness_sha256": "{0}",
            "method_sha256": "{0}"}}}},
        "conclusion_gates": {{"take_estimated": {{"enabled": true, "status": "validated",
            "validation_version": "objective_v2_mixed_validation_v1", "evidence_sha256": "{0}",
            "mixed_gate": {{"n": 40, "correct": 38, "harmful_errors": 0, "unique_games": 12, "precision": 0.95,
                            "status": "met", "counting_unit": "resource_cycle", "selection": "earliest_evaluable"}}}}}}}})",
                                           digest));
    EXPECT_TRUE(is_objective_gate_open(proved, "take_estimated"));
    // A gate that the record doesn't mention stays closed, whatever else was validated.
    EXPECT_FALSE(is_objective_gate_open(proved, "uncertain_take", "baron:equal:ally"));
    // One number is spoiled at a time, on a fresh copy. With 37 correct the precision would be 37
    // / 40 = 0.925 and not the 0.95 stated; with n at 20 there would be more correct than were
    // counted.
    for (const auto& [key, value] : {std::pair("unique_games", 0), {"correct", 37}, {"n", 20}, {"harmful_errors", 1}}) {
        Json doubtful = proved;
        doubtful.member("conclusion_gates").member("take_estimated").member("mixed_gate").set(key, value);
        EXPECT_FALSE(is_objective_gate_open(doubtful, "take_estimated")) << key;
    }
    // These are the program's own gates, closed for each of these conclusions. Whoever opens one
    // has to change this test as well.
    for (const char* gate : {"take_estimated", "uncertain_take", "lead_gank", "contest_estimated", "take"})
        EXPECT_FALSE(is_objective_gate_open(objective_gates(), gate)) << gate;
}

}
}
