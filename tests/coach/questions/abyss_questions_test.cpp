/*
 * Checks what a player hears who asks about a match on the map with one lane. answer() makes facts
 * of the live match, plans the question, adds the topic, lets plan_on_abyss fit the plan to the
 * map and returns the words told. The tests change the match between questions, by deaths or by
 * health, and the same words may then get another answer.
 */
#include "coach/questions/abyss_questions.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "base/game/question_planner.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/question_topics.hpp"
#include "question_match.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

struct AbyssQuestions : testing::Test, QuestionMatch {
    // Turns the common test match into one of this mode, with the positions emptied so that nobody
    // has a lane. read() comes last, since the context is made from the document.
    AbyssQuestions() {
        document.member("gameData").set("mapNumber", 12);
        document.member("gameData").set("gameMode", "ARAM");
        for (Json& player : document.member("allPlayers").items()) player.set("position", "");
        read();
    }
    std::string answer(std::string_view words, std::string_view locale = "en-US") {
        const Json facts = build_live_match_facts(context, 1000, 1000);
        const Said said(words, facts);
        return told(plan_on_abyss(said, plan_with_topic(said, plan_question(words, facts)), context.match()), locale);
    }
    void dies(std::initializer_list<std::size_t> players, int respawns_in) {
        // The base has to be named: the function here hides the one for a single player.
        for (const std::size_t player : players) QuestionMatch::dies(player, respawns_in);
    }
};

TEST_F(AbyssQuestions, NothingOfTheRiftIsTold) {
    const char* nothing = "This map has one lane: no jungle, no dragons, no wards.";
    for (const char* words : {"when is dragon", "小龙什么时候刷", "how many dragons do they have", "should i gank",
                              "which lane should i go to", "where is their jungler", "do i need wards"})
        EXPECT_EQ(answer(words), nothing) << words;
    EXPECT_EQ(answer("should i recall"), "You can't recall on this map, you shop when you die.");
    EXPECT_TRUE(answer("what should i buy").starts_with("There are no item plans for this map."))
        << answer("what should i buy");
    EXPECT_EQ(answer("can we end"), "Not yet, 4 of their towers still stand.");
    EXPECT_EQ(answer("how many towers do they have left"), "You have 4 towers left, they have 4.");
    EXPECT_EQ(answer("when is my flash back"), "I can't see how much is left. It takes 2 min 56s after each use.");
}

TEST_F(AbyssQuestions, WhoAsksWhetherToGoInHearsWhoWins) {
    // Two of the five opponents are dead, which leaves 5 against 3. Whoever asks whether to go in
    // hears a verdict, whoever asks what to do hears an order.
    dies({5, 6}, 30);
    for (const char* words : {"should i go in", "should we fight", "should i snowball in", "do we wait for garen",
                              "should we back off", "打不打", "我要不要上", "要不要扔雪球进去"})
        EXPECT_EQ(answer(words), "You'd win: you're 5 against 3.") << words;
    for (const char* words : {"what now?", "should we push", "要不要推塔"})
        EXPECT_EQ(answer(words), "Fight now: you're 5 against 3.") << words;
    EXPECT_EQ(answer("is it 5v3"), "It's 5 against 3.");
    // Place 2 is the player himself. His own death comes before the count, although his side is
    // still ahead with 4 against 3.
    dies({2}, 20);
    EXPECT_EQ(answer("what now?"), "Shop now, you're back in 20s.");
}

// Nobody has an opponent of his own there.
TEST_F(AbyssQuestions, HeIsTheOnlyOneWhoCanBeMeant) {
    EXPECT_TRUE(answer("can i kill him").starts_with("Say whom you mean.")) << answer("can i kill him");
    EXPECT_EQ(answer("when is he back"), "None of them is dead.");
    dies({7}, 30);
    EXPECT_EQ(answer("when is he back"), "Syndra is dead, back in 30s.");
    // Now four are dead, and the soonest back is told first: Syndra with 30 seconds stands before
    // Darius with 40.
    dies({5, 6, 9}, 40);
    EXPECT_EQ(answer("when is he back"),
              "4 of them are dead: Syndra (30s), Darius (40s), Lee Sin (40s), Nautilus (40s).");
    // Caitlyn is the last one alive, so "him" can be nobody else, and naming her gives the same
    // words.
    EXPECT_EQ(answer("can i kill him"), answer("can i kill caitlyn"));
}

TEST_F(AbyssQuestions, AdviceOfTheServiceStandsAsItIs) {
    // This plan already has its words, so plan_on_abyss leaves them alone. The bare question would
    // be answered by the count of the living, as in the tests above.
    const Json facts = build_live_match_facts(context, 1000, 1000),
               worded =
                   parsed(R"({"family": "team_plan", "voiceLine": "Wait for Garen.", "caption": "Wait for Garen."})"),
               plan = plan_on_abyss(Said("what now?", facts), worded, context.match());
    EXPECT_EQ(answer_question({context, plan, facts, "7:1", "en-US", 2, 1000}).value()["voiceLine"],
              Json("Wait for Garen."));
}

// Lee Sin's spell is displayed as Mark, and just its raw name speaks of a snowball; the answer
// still finds him.
TEST_F(AbyssQuestions, WhatThereIsOnNoOtherMap) {
    set(6, R"({"summonerSpells": {"summonerSpellOne": {"displayName": "Flash"},
                                  "summonerSpellTwo": {"displayName": "Mark", "rawDisplayName": "SummonerSnowball"}}})");
    const std::pair<const char*, const char*> cases[] = {
        {"who has snowball", "Snowball: Lee Sin."},
        {"is lee's snowball up", "I can't see whether a snowball is ready."},
        {"which augment should i take", "All I know of augments are the grades on their cards."},
        {"下一个海克斯什么时候", "All I know of augments are the grades on their cards."},
        {"is the health pack up", "I can't see the health relics, but your minimap shows them."},
        {"should i take the relic", "Leave it to somebody lower, you're at 80% health."},
    };
    for (const auto& [words, told] : cases) EXPECT_EQ(answer(words), told) << words;
    // 200 is 20% of the player's health. At 80% he was told to leave the relic to others, now he
    // is told to take it.
    document.member("activePlayer").member("championStats").set("currentHealth", 200.0);
    read();
    EXPECT_EQ(answer("血包我能吃吗", "zh-CN"), "你吃，你只剩20%的血。");
    EXPECT_EQ(answer("can i beat darius"), "Back off; your health is about 20%.");
}

}
}
