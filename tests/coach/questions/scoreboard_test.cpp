/*
 * Asks about the state of the match in plain words and compares the whole spoken line. The words
 * and the match facts become a plan, the plan gets its topic and all who are named, and told()
 * turns it into a line; where the wording doesn't matter, a test hands over the plan itself.
 * Players go by their index: 0 to 4 are his team, with himself at 2, and 5 to 9 the enemies.
 * Changes to the match stay for the rest of a test, so the order of its steps matters.
 */
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "base/game/question_planner.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/follow_up.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/named_together.hpp"
#include "coach/questions/numbers_asked.hpp"
#include "coach/questions/question_match.hpp"
#include "coach/questions/question_topics.hpp"

namespace tarnivel::coach {
namespace {

// Asked in the player's own words: he is Ahri, against Syndra.
struct Scoreboard : QuestionMatch, testing::Test {
    // The calls run from the inside out: the question is planned first, then given its topic, then
    // widened to all who are named. The facts are built anew each time, so a change made between
    // two questions shows in the second.
    Json plan_of(std::string_view words) {
        const Json facts = build_live_match_facts(context, 1000, 1000);
        const Said said(words, facts);
        return plan_with_all_named(said, plan_with_topic(said, plan_question(words, facts)));
    }
    std::string ask(std::string_view words, std::string_view locale = "en-US") { return told(plan_of(words), locale); }
    // His gold belongs to the active player and not to the list of players, so set() doesn't reach
    // it. The document is changed directly and read() has to follow.
    void gold(double amount) {
        document.member("activePlayer").set("currentGold", amount);
        read();
    }
};

TEST_F(Scoreboard, TellsHowTheTeamsStand) {
    at(1500);
    // P1 is on his team and P6 on the other, and T1 marks his own side's buildings. Both towers
    // and the inhibitor are therefore his team's losses.
    happened(R"([
        {"EventID": 1, "EventName": "DragonKill", "EventTime": 400.0, "KillerName": "P1", "DragonType": "Fire"},
        {"EventID": 2, "EventName": "DragonKill", "EventTime": 800.0, "KillerName": "P6", "DragonType": "Air"},
        {"EventID": 3, "EventName": "TurretKilled", "EventTime": 900.0, "KillerName": "P6",
         "TurretKilled": "Turret_T1_C_05_A"},
        {"EventID": 4, "EventName": "TurretKilled", "EventTime": 950.0, "KillerName": "P6",
         "TurretKilled": "Turret_T1_L_03_A"},
        {"EventID": 5, "EventName": "HeraldKill", "EventTime": 1000.0, "KillerName": "P6"},
        {"EventID": 6, "EventName": "BaronKill", "EventTime": 1440.0, "KillerName": "P6"},
        {"EventID": 7, "EventName": "InhibKilled", "EventTime": 1450.0, "KillerName": "P6",
         "InhibKilled": "Barracks_T1_C1"}])");
    set(8, R"({"scores": {"kills": 9, "deaths": 2, "assists": 4, "creepScore": 150, "wardScore": 4.5}})");
    // At 1500 seconds: Caitlyn's 9 kills and one for each of the other four make 13. The inhibitor
    // fell at 1450 and returns after 300 seconds, so 250 are left, or 4 min 10s. Baron died at
    // 1440 and his buff lasts 180 seconds, so 120 are left.
    const std::pair<const char*, const char*> cases[] = {
        {"are we winning?", "You're behind: about 2900 less gold, kills 5 to 13, towers 0 to 2."},
        {"我们优势还是劣势", "我们落后：经济少2900左右、人头5比13、推塔0比2。"},
        {"how many dragons do they have?", "Dragons: you have 1, they have 1."},
        {"who is the most fed on their team?", "Caitlyn is their strongest, 9/2/4."},
        {"when does our inhib respawn?", "Your inhibitors come back: mid (4 min 10s)."},
        {"how much time is left on their baron buff?", "They have Baron's buff for another 2 min."},
        {"herald still alive or did somebody take it?", "Herald is gone, they took it."},
        {"现在几分钟了", "现在25:00。"},
    };
    // The locale follows the words: a question with any character beyond ASCII is asked in
    // Chinese.
    for (const auto& [words, expected] : cases)
        EXPECT_EQ(ask(words, is_ascii(words) ? "en-US" : "zh-CN"), expected) << words;
}

// Only the enemies' minions grow while the player's own inhibitor is down.
TEST_F(Scoreboard, TellsWhoseSuperMinionsCome) {
    happened(R"([{"EventID": 1, "EventName": "InhibKilled", "EventTime": 690.0, "KillerName": "P6",
                  "InhibKilled": "Barracks_T1_C1"}])");
    const auto supers = [](const char* side) {
        return Json::object({{"family", "scoreboard"}, {"about", "inhibitors"}, {"wish", "supers"}, {"side", side}});
    };
    // The side says whose super minions are meant. His own would need an enemy inhibitor to be
    // down, and only his has fallen.
    EXPECT_EQ(told(supers("ally"), "en-US"), "You have none, their inhibitors stand.");
    EXPECT_TRUE(told(supers("enemy"), "en-US").starts_with("Their super minions come until your inhibitor is back"));
}

TEST_F(Scoreboard, NamesNobodyAsTheStrongestBeforeAnythingHappened) {
    // By default each enemy has a kill, which would already be something to compare, so all five
    // are set to nothing.
    for (int i = 5; i < 10; ++i) set(i, R"({"scores": {"kills": 0, "deaths": 0, "assists": 0}})");
    EXPECT_EQ(ask("who is the most fed on their team?"), "Nobody stands out yet.");
}

// Syndra's items count at their shop price, not at the price of 50 in her entry, and her potions
// don't count: 3250 for the Hourglass less 400 for his Doran's Ring makes the 2850 below. Levels
// are 11 against 9, creeps 95 against 80.
TEST_F(Scoreboard, TellsHowPlayersStand) {
    set(7, R"({"level": 11, "isDead": true, "respawnTimer": 18.0,
               "scores": {"kills": 4, "deaths": 0, "assists": 2, "creepScore": 95, "wardScore": 4.5},
               "items": [{"itemID": 3157, "count": 1, "price": 50, "displayName": "Zhonya's Hourglass"},
                         {"itemID": 2003, "count": 2, "price": 50, "consumable": true}]})");
    // "Is jinx level 9?" is answered with the level, while "6 yet" and "到16了没" ask whether it has
    // been reached, so level 11 gives a yes to the first of these and a no to the second. A
    // respawn question without a name means Syndra here, because she is dead and he is alive.
    const std::pair<const char*, const char*> cases[] = {
        {"what level is syndra?", "Syndra is level 11, you're level 9."},
        {"can garen beat darius and lee sin?", "You'd lose: you're 1 against 2, their team is stronger at this stage."},
        {"who should i give my shield to?", "Protect Garen, 1/1/1."},
        {"is jinx level 9?", "Jinx is level 9, you're level 9."},
        {"is syndra 6 yet?", "Yes, Syndra is level 11."},
        {"辛德拉到16了没", "还没，辛德拉11级。"},
        {"does syndra have heal?", "Syndra took Heal. I can't see whether it's ready."},
        {"does syndra have ignite?", "No, Syndra took Flash and Heal."},
        {"how much cs does syndra have?", "Syndra has 95 creeps, you have 80."},
        {"what's my kda?", "You're 1/1/1."},
        {"how many kills does syndra have?", "Syndra is 4/0/2."},
        {"what's my cs?", "You have 80 creeps, 6.9 a minute. Syndra has 95."},
        {"does syndra have zhonyas?", "Syndra has Zhonya's Hourglass."},
        {"does darius have zhonyas?", "Darius doesn't have it. Items: Doran's Ring."},
        {"how long until syndra respawns?", "Syndra is dead, back in 18s."},
        {"am i ahead of syndra?", "You're behind Syndra. 2850 less gold in items, 2 levels down, 15 fewer creeps."},
        {"我还要死多久", "你活着呢。现在9级死一次要28秒。"},
        {"how long is the baron buff?", "Nobody has Baron's buff. Baron's buff lasts 3 minutes."},
        {"辛德拉中单也太强了吧 她出了啥", "辛德拉有中娅沙漏。"},
        {"几秒复活", "辛德拉死了，18秒后复活。"},
    };
    for (const auto& [words, expected] : cases)
        EXPECT_EQ(ask(words, is_ascii(words) ? "en-US" : "zh-CN"), expected) << words;

    set(2, R"({"isDead": true, "respawnTimer": 9.0})");
    // Syndra is still dead for 18 seconds, but now he is dead too, and a question that names
    // nobody is about himself.
    for (const char* words : {"几秒复活", "复活还有多久", "how long till i'm back alive?"})
        EXPECT_EQ(ask(words), "You're back in 9s.") << words;
    set(2, R"({"isDead": false})");

    const Json before = plan_of("what level is syndra?");
    // "And darius?" has no topic of its own. The level comes from the plan before, and only the
    // player is replaced.
    const Json next = plan_going_on(before, "and darius?", build_live_match_facts(context, 1000, 1000));
    EXPECT_EQ(told(next, "en-US"), "Darius is level 9, you're level 9.");
}

// Whom to kill isn't who is strongest: the dead can wait, and who is hard to kill isn't worth it.
TEST_F(Scoreboard, KnowsWhomToKillAndWhomToProtect) {
    constexpr const char* rich = R"({"scores": {"kills": 5, "deaths": 1, "assists": 2},
                                     "items": [{"itemID": 3031, "count": 1}, {"itemID": 3072, "count": 1}]})";
    set(8, rich);
    // Caitlyn leads in kills and items, so she is both the one to kill and the one to fear. The
    // cases after this pull the two apart.
    EXPECT_EQ(ask("who should i focus"), "Focus Caitlyn, 5/1/2.");
    EXPECT_EQ(ask("who should i be scared of"), "Caitlyn is their strongest, 5/1/2.");
    // Whoever is named limits the choice: Caitlyn is still the richest, but she isn't one of the
    // two.
    EXPECT_EQ(ask("who do i kill first, syndra or lee sin?"), "Focus Syndra, 1/1/1.");
    set(9, R"({"scores": {"kills": 9, "deaths": 1, "assists": 2},
               "items": [{"itemID": 3068, "count": 1}, {"itemID": 3143, "count": 1}, {"itemID": 3065, "count": 1}]})");
    // Nautilus now has 9 kills to her 5, but his three items are all defensive, so she stays
    // first.
    EXPECT_EQ(ask("团战先打谁", "zh-CN"), "先打女警，5杀1死2助攻。");
    set(8, R"({"isDead": true, "respawnTimer": 20.0})");
    // She is dead for 20 seconds and he is alive, so she can't be the target now.
    EXPECT_FALSE(ask("who should i focus").contains("Caitlyn"));
    set(2, R"({"isDead": true, "respawnTimer": 25.0})");
    // What counts is who is there when he returns: he needs 25 seconds and she only 20.
    EXPECT_EQ(ask("who should i focus"), "Focus Caitlyn, 5/1/2.") << "she is back before him";
    set(2, R"({"isDead": false})");
    set(3, rich);
    EXPECT_EQ(ask("who should i peel for?"), "Protect Jinx, 5/1/2.");

    // Vladimir's Q heals nobody but himself, Soraka's W nobody but her friends.
    const auto whom = [&](const char* slot) {
        // The plan wishes for a kill both times. Only the champion and the slot differ, so the
        // ability has to decide whether an enemy or a friend is named.
        return told(Json::object({{"family", "scoreboard"}, {"about", "strongest"}, {"wish", "kill"}, {"slot", slot}}),
                    "en-US");
    };
    set(2, R"({"championName": "Vladimir", "rawChampionName": "game_character_displayname_Vladimir"})");
    EXPECT_TRUE(whom("Q").starts_with("Focus "));
    set(2, R"({"championName": "Soraka", "rawChampionName": "game_character_displayname_Soraka"})");
    EXPECT_TRUE(whom("W").starts_with("Protect "));
}

// With several names each gets a part of the line, and his own level, which is added when only one
// is named, is left out. A lane can be asked about like a player.
TEST_F(Scoreboard, AnswersForAllWhoAreNamed) {
    const std::pair<const char*, const char*> cases[] = {
        {"what level are caitlyn and syndra?", "Caitlyn is level 9, Syndra is level 9."},
        {"where are caitlyn and syndra?",
         "Caitlyn hasn't shown up yet, so play as if they're close. Syndra hasn't shown up yet, so play as if they're "
         "close."},
        {"女警和辛德拉在哪", "女警还没露过头，当他在附近。辛德拉还没露过头，当他在附近。"},
        {"is bot winning?", "Your bot is about even."},
    };
    for (const auto& [words, expected] : cases)
        EXPECT_EQ(ask(words, is_ascii(words) ? "en-US" : "zh-CN"), expected) << words;
}

// Infinity Edge costs 3500; a B. F. Sword (1300) goes into it.
TEST_F(Scoreboard, ReckonsWhatAnItemStillCosts) {
    gold(2000);
    // Without any part of it he lacks 3500 - 2000 = 1500.
    EXPECT_EQ(ask("how much more gold for infinity edge?"), "1500 more gold for Infinity Edge.");
    set(2, R"({"items": [{"itemID": 1038, "count": 1, "price": 1300}]})");
    // The sword in his bag takes its 1300 off the price: 3500 - 1300 - 2000 = 200.
    EXPECT_EQ(ask("how much more gold for infinity edge?"), "200 more gold for Infinity Edge.");
    EXPECT_EQ(ask("how much is infinity edge?"), "Infinity Edge costs 3500, you need 200 more.");
    gold(2400);
    // 2200 is left to pay and he has 2400. "Costs you now" is the price less the parts, not the
    // full one.
    EXPECT_EQ(ask("can i afford infinity edge?"), "You can afford Infinity Edge, it costs you 2200 now.");
    EXPECT_EQ(ask("还差多少钱出无尽", "zh-CN"), "买得起无尽之刃，要花2200块。") << "and not what he lacks";
    // The sword doesn't go into this item, so nothing is taken off: 3250 - 2400 = 850.
    EXPECT_EQ(ask("能出中娅吗", "zh-CN"), "中娅沙漏还差850块。") << "no blank tells where the item begins";
    gold(800);
    set(2, R"({"items": [{"itemID": 1038, "count": 1}, {"itemID": 1037, "count": 1}, {"itemID": 1018, "count": 1}]})");
    // With three parts in his bag the rest costs no more than his 800 gold, so the purchase is a
    // reason to go home.
    EXPECT_EQ(ask("should i recall or take one more wave?"), "Recall and buy Infinity Edge. Clear this wave first.");
}

// All pairs take the place of boots, and what he has begun comes before what he thinks of.
TEST_F(Scoreboard, KnowsWhatHeHasAlready) {
    const auto price_of = [&](const char* item) {
        return told(Json::object({{"family", "next_item"}, {"about", "price"}, {"item", item}}), "en-US");
    };
    set(2, R"({"items": [{"itemID": 3158, "count": 1}]})");
    // He asks for plain boots and owns a finished pair, which is the one that must be named.
    EXPECT_EQ(price_of("1001"), "You already have Ionian Boots of Lucidity.");
    gold(800);
    set(2, R"({"items": [{"itemID": 1038, "count": 1}, {"itemID": 1037, "count": 1}, {"itemID": 1018, "count": 1}]})");
    // A plan without an item leaves the choice open, and what he can complete now wins.
    EXPECT_EQ(told(parsed(R"({"family": "next_item"})"), "en-US"),
              "Finish Infinity Edge first: you have the gold for it.");
    set(2, R"({"items": [{"itemID": 3089, "slot": 0}, {"itemID": 3157, "slot": 1}, {"itemID": 3135, "slot": 2},
                         {"itemID": 3020, "slot": 3}, {"itemID": 4645, "slot": 4}, {"itemID": 3165, "slot": 5}]})");
    gold(1300);
    // Slots 0 to 5 are all taken. The gold alone doesn't settle it, so the line also says which
    // item would make room.
    EXPECT_TRUE(price_of("3140").ends_with("Your slots are full: Morellonomicon would have to go."));
}

// Of somebody else's ability neither the damage nor the time is the player's own.
TEST_F(Scoreboard, TellsWhoseAbilityIsMeant) {
    set(7, R"({"level": 12})");
    const std::string time =
        told(parsed(R"({"family": "scoreboard", "about": "cooldown", "slot": "R", "targetRef": "p7"})"), "en-US");
    // Her level is known, so the rank of her ultimate is too, and one time is told instead of a
    // range from one to another.
    EXPECT_TRUE(time.contains("It takes ") && !time.contains(" to ")) << time;
    const Json facts = build_live_match_facts(context, 1000, 1000), damage = parsed(R"({"family": "combat_budget"})");
    for (const char* words : {"how much dmg does syndra r do late", "syndra's ult damage?", "辛德拉大招多少伤害"})
        EXPECT_EQ(plan_with_number(Said(words, facts), damage)["about"], Json("enemys_ability")) << words;
    // Here Syndra is the target and the ability is his. In the last question "w" stands for
    // "with", so it mustn't be read as a slot.
    for (const char* words : {"how much does my r do to syndra", "r damage on syndra", "does it kill syndra w ignite"})
        EXPECT_EQ(plan_with_number(Said(words, facts), damage)["family"], Json("combat_budget")) << words;
}

TEST_F(Scoreboard, SellsNothingWhileThereIsRoom) {
    const Json sell = parsed(R"({"family": "next_item", "about": "sell"})");
    // Six slots hold items and his Doran's Ring takes one, which leaves 5.
    EXPECT_EQ(told(sell, "en-US"), "Keep it, you still have 5 free slots.");
    set(2, R"({"items": [{"itemID": 3089, "slot": 0}, {"itemID": 3157, "slot": 1}, {"itemID": 3135, "slot": 2},
                         {"itemID": 3020, "slot": 3}, {"itemID": 4645, "slot": 4}, {"itemID": 3165, "slot": 5},
                         {"itemID": 3340, "slot": 6}]})");
    // The trinket in slot 6 doesn't count; it is the six others that leave no room.
    EXPECT_EQ(told(sell, "en-US"),
              "Only for an item that you can pay at once: you have 400 gold. Morellonomicon would go first.");
    EXPECT_EQ(told(parsed(R"({"family": "next_item", "about": "elixir"})"), "en-US"),
              "Elixir of Sorcery, for 500 gold.");
}

TEST_F(Scoreboard, KnowsWhichResistanceHelps) {
    // Nobody has bought anything telling yet, so the champions are counted: Darius, Lee Sin and
    // Caitlyn against Syndra and Nautilus.
    EXPECT_EQ(ask("armor or mr?"), "3 of them usually deal physical damage and 2 magic, so see who gets ahead.");
    set(8, R"({"items": [{"itemID": 3031, "count": 1}]})");
    // A single damage item outweighs the count of champions, because purchases show what is really
    // coming.
    EXPECT_EQ(ask("护甲还是魔抗", "zh-CN"), "护甲：对面主要出的是攻击力。");
    // Two such items against Caitlyn's one turn the advice round, even though one of them is on
    // Darius.
    for (const std::size_t enemy : {5, 7}) set(enemy, R"({"items": [{"itemID": 3089, "count": 1}]})");
    EXPECT_EQ(ask("armor or mr?"), "Magic resist: they've bought mostly ability power.");
}

TEST_F(Scoreboard, WeighsAFightOfSeveral) {
    EXPECT_EQ(ask("can we win a 5v5 right now?"), "It could go either way.") << "champions alone decide nothing";
    dies(5, 12);
    // One enemy fewer, 5 against 4, isn't enough to promise a win; two fewer are.
    EXPECT_EQ(ask("can we win a 5v5 right now?"), "It could go either way.");
    dies(6, 12);
    EXPECT_EQ(ask("can we win a 5v5 right now?"), "You'd win: you're 5 against 3.");
    // Only the two who are named count against him. That Darius and Lee Sin are dead, and that his
    // team is alive, doesn't help him here.
    EXPECT_EQ(ask("caitlyn and nautilus are both on me, do i fight or run?"),
              "You'd lose: you're 1 against 2, their team is stronger at this stage.");
    dies(4, 12);
    // A partner who is named but dead comes before any weighing of the fight.
    EXPECT_EQ(ask("can me and thresh 2v2 caitlyn and nautilus?"), "Wait, Thresh is dead for another 12s.");
}

}
}
