/*
 * Checks the answers that come from what is already known: used Flashes, last sightings, the item
 * plan, the player's health and gold, and the chosen task. Each test sets up that knowledge, then
 * asks with a ready plan, so how words are understood plays no part here. Most questions are
 * repeated after one fact has changed, which shows which fact goes before which; state carries
 * over from one step to the next within a test.
 */
#include "coach/questions/known_answers.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/question_match.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now_ms = 700'000;

// Syndra (p7) has used her Flash, as the player has reported it; Lee Sin (p6) was seen a while ago.
struct KnownAnswers : testing::Test, QuestionMatch {
    KnownAnswers() {
        // The timer runs out at 830 and the clock stands at 700, which leaves 130 seconds, told as
        // 2 min 10s. Its gameId is the part before the colon in the "7:1" that ask passes on.
        context.flash_timers = parsed(R"({"gameId": "7", "timers": [{"role": "MID", "champion": "Syndra",
            "source": "user_reported", "expiresAtMs": 830000, "expiresAtGameTime": 830.0}]})");
        // Seen at 665, so 35 seconds ago at 700.
        context.sightings.enemies["leesin"] = {665, {6000, 10000}, "upper"};
        set(8, R"({"summonerSpells": {"summonerSpellOne": {"displayName": "Ghost"},
                                      "summonerSpellTwo": {"displayName": "Heal"}}})");
    }
    // Also sets the clock to 560. A test that wants another time has to call at after this, and
    // calling this again undoes an earlier at.
    void own(double health, double gold) {
        Json& player = document.member("activePlayer");
        player.set("currentGold", gold);
        player.member("championStats").set("currentHealth", health);
        at(560);
    }
    Json ask(const char* plan_text, std::string_view locale = "en-US") {
        const Json plan = parsed(plan_text), told = build_live_match_facts(context, now_ms, now_ms);
        return answer_question({context, plan, told, "7:1", locale, 2, now_ms, tasks, purchase}).value();
    }
    std::string line(const char* plan, std::string_view locale = "en-US") {
        return std::string(text_of(ask(plan, locale)["voiceLine"]));
    }

    // Both are empty until a test fills them, and ask passes on whatever they hold at that moment.
    Json tasks, purchase;
};

TEST_F(KnownAnswers, TellWhetherAnEnemyHasFlash) {
    EXPECT_EQ(line(R"({"family": "flash_state", "targetRef": "p7"})"), "Syndra has no Flash for another 2 min 10s.");
    EXPECT_EQ(line(R"({"family": "flash_state", "targetRef": "p7"})", "zh-CN"), "辛德拉没闪，还要2分10秒。");
    // Taking Flash without a known use is not the same as having it ready, so the answer states
    // only the first and advises to expect it.
    EXPECT_EQ(line(R"({"family": "flash_state", "targetRef": "p5"})"),
              "Darius took Flash. I haven't seen it used, so play as if it's up.");
    EXPECT_EQ(line(R"({"family": "flash_state", "targetRef": "p8"})"), "Caitlyn didn't take Flash.");
    EXPECT_EQ(line(R"({"family": "flash_state"})", "zh-CN"), "没闪的：辛德拉（2分10秒）。");
    context.flash_timers = {};
    EXPECT_EQ(line(R"({"family": "flash_state"})"),
              "I haven't seen any of them use Flash, so play as if they're all up.");
}

TEST_F(KnownAnswers, TellWhereAnEnemyWasSeen) {
    // Without a target the question is taken to be about the enemy jungler.
    EXPECT_EQ(line(R"({"family": "whereabouts"})"), "Lee Sin was last seen in Baron's pit, 35s ago.");
    EXPECT_EQ(line(R"({"family": "whereabouts", "targetRef": "p5"})", "zh-CN"), "诺手还没露过头，当他在附近。");
    set(6, R"({"isDead": true, "respawnTimer": 12.0})");
    // The sighting is still there, but a death goes before it.
    EXPECT_EQ(line(R"({"family": "whereabouts"})"), "Lee Sin is dead, back in 12s.");
}

TEST_F(KnownAnswers, TellWhatToBuy) {
    constexpr const char* plan = R"({"family": "next_item"})";
    EXPECT_EQ(line(plan), "There's no item plan for this match yet, so I can't say.");
    purchase = parsed(R"({"target": {"itemId": 3071, "name": "Black Cleaver", "remainingCost": 1300},
                          "canComplete": false, "currentGold": 900.0})");
    // 1300 - 900 = 400 gold are missing.
    EXPECT_EQ(line(plan), "Black Cleaver next, 400 gold to go.");
    // The flag decides, not the sums: the cost and gold beside it still leave 400 missing.
    purchase.set("canComplete", true);
    EXPECT_EQ(line(plan), "Go buy Black Cleaver: you have the gold.");
    // A plan without a target means that nothing is left to buy, even with canComplete still true.
    purchase.set("target", nullptr);
    EXPECT_EQ(line(plan, "zh-CN"), "装备已经齐了。");
}

TEST_F(KnownAnswers, TellWhetherToGoHome) {
    constexpr const char* plan = R"({"family": "push_wave", "about": "recall"})";
    own(800, 400);
    EXPECT_EQ(line(plan), "Stay for now, you can't buy much.");
    purchase = parsed(R"({"target": {"itemId": 3071, "name": "Black Cleaver", "remainingCost": 1300},
                          "canComplete": false, "currentGold": 900.0})");
    // The gap comes from the gold in the purchase, 1300 - 900 = 400, and not from the player's own
    // 400, which would leave 900.
    EXPECT_EQ(line(plan, "zh-CN"), "先别回，Black Cleaver还差400块。");
    own(800, 1450);
    EXPECT_EQ(line(plan), "Recall and spend your 1450 gold. Clear this wave first.");
    purchase.set("canComplete", true);
    EXPECT_EQ(line(plan), "Recall and buy Black Cleaver. Clear this wave first.");
    // Herald comes at 900, so 50 seconds are left, and that outweighs an item he could finish.
    at(850);
    EXPECT_EQ(line(plan), "Don't recall yet, Herald in 50s.") << "it would appear while he shops";
    document.member("activePlayer").member("championStats").set("resourceValue", 40.0);
    // Brings the clock back to 560, so that Herald no longer holds him. The gold is small again,
    // which leaves the mana as the reason.
    own(800, 400);
    EXPECT_EQ(line(plan, "zh-CN"), "回吧，没蓝了，先清完这波兵。");
    // The mana is still at 40, but low health is named before it.
    own(250, 1450);
    EXPECT_EQ(line(plan, "zh-CN"), "回吧，血不多了，先清完这波兵。");
    set(2, R"({"isDead": true})");
    EXPECT_EQ(line(plan), "You're dead, so shop now.");
}

TEST_F(KnownAnswers, TellWhatToDo) {
    constexpr const char* plan = R"({"family": "team_plan"})";
    waves(0.5, 0.5, 0.5);
    EXPECT_NE(ask(plan)["conclusion"], Json()) << "what the moment calls for";
    own(250, 100);
    EXPECT_EQ(line(plan), "Recall, you're low. Clear this wave first.") << "a ban alone is no plan";
    EXPECT_EQ(line(plan, "zh-CN"), "回吧，血不多了，先清完这波兵。");
    // Healthy again, or the recall would win. The clock must be moved after this call, which sets
    // it to 560.
    own(900, 100);
    at(1180);
    const Json todo = ask(plan);
    EXPECT_THAT(std::string(text_of(todo["conclusion"])), testing::StartsWith("Baron in 20 seconds. "));
    EXPECT_EQ(todo["voiceLine"], todo["conclusion"]);
    EXPECT_EQ(todo["options"].size(), 1u) << "the other thing he could do";
    at(1000);
    constexpr const char* fight = R"({"family": "objective_fight", "objective": "dragon"})";
    // The next dragon comes 300 seconds after the kill, at 1200. At 1000 that is 200 seconds, or
    // 3:20, and at 1150 it is 50.
    happened(
        R"([{"EventID": 1, "EventName": "DragonKill", "EventTime": 900.0, "KillerName": "P1", "DragonType": "Fire"}])");
    EXPECT_THAT(std::string(text_of(ask(fight, "zh-CN")["voiceLine"])), testing::StartsWith("这条龙还有3分20秒才刷，"));
    EXPECT_EQ(ask(fight, "zh-CN")["situation"], Json("")) << "it has been said";
    at(1150);
    EXPECT_EQ(ask(fight, "zh-CN")["situation"], Json("小龙还有50秒")) << "the verdict sounds as if it were there";
    // Baron is 50 seconds away at this clock, yet a selected task is told first, with its reason
    // as the situation.
    tasks = parsed(R"({"selectedTaskId": "farm", "tasksById": {"farm": {"name": "Farm to six",
                       "generatedReason": ["You are stronger from six on"]}}})");
    const Json task = ask(plan);
    EXPECT_EQ(task["conclusion"], Json("Farm to six: that's your task right now."));
    EXPECT_EQ(task["situation"], Json("You are stronger from six on"));
}

}
}
