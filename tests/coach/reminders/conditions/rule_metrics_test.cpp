/*
 * Checks the values that a rule's text and conditions can draw from a match. The fixture holds ten
 * players with equal scores, and a test changes what it needs and computes the metrics anew. A
 * value that can't be known is mostly left out or null instead of guessed, so many checks are
 * about what is absent. The last tests go on to remembered team differences, the health bars a
 * rule needs, and finished texts.
 */
#include "coach/reminders/conditions/rule_metrics.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"
#include "coach/reminders/conditions/watched_match.hpp"
#include "coach/reminders/texts/rule_text.hpp"
#include "coach/reminders/texts/value_sources.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {
namespace {

class RuleMetrics : public ::testing::Test {
protected:
    // Equal scores make every gap in them 0, so a gap in a test comes from what the test itself
    // has changed.
    RuleMetrics() {
        for (std::size_t i = 0; i < 10; ++i)
            player(i).set("scores", parsed(R"({"kills":1,"deaths":2,"assists":3,"creepScore":50})"));
        match_.evidence = parsed(R"({"lcuRuntime":{"gameVersion":"16.15.3.1"}})");
        match_.happens(R"({"EventName":"MinionsSpawning","EventTime":30})");
    }

    Json& player(std::size_t index) { return match_.player(index); }
    Json metrics() {
        return match_.ask([](const ConditionContext& context) { return rule_metrics(context.pass); });
    }

    // Indexes into the list of players: 0 to 4 are the allies and 5 to 9 the enemies, in the same
    // order of roles.
    static constexpr int me = 2, opponent = 7;
    WatchedMatch match_;
};

TEST_F(RuleMetrics, ComparesThePlayerWithTheOpponent) {
    player(me).set("level", 7);
    // The item for 300 gold counts and the consumable doesn't, so the opponent's gold is 300 and
    // the gap, mine minus his, is -300.
    player(opponent).set("items", parsed(R"([{"itemID":1001,"consumable":false},{"itemID":2003,"consumable":true}])"));
    player(opponent).set("runes", parsed(R"({"keystone":{"displayName":"Electrocute"}})"));
    // The spells come as an object here, not as an array, and both shapes have to be understood.
    player(opponent).set("summonerSpells", parsed(R"({"summonerSpellOne":{"displayName":"Ignite"},
                                                      "summonerSpellTwo":{"displayName":"Flash"}})"));
    const Json found = metrics();
    const std::pair<const char*, Json> expected[] = {{"my_level", 7},
                                                     {"my_kda", "1/2/3"},
                                                     {"opponent_key", "zed"},
                                                     {"level_gap", -1.0},
                                                     {"cs_gap", 0.0},
                                                     {"opponent_item_gold", 300},
                                                     {"gold_gap", -300.0},
                                                     {"opponent_keystone", "Electrocute"},
                                                     {"enemy_mid_key", "zed"},
                                                     {"ally_jungler_key", "vi"},
                                                     {"enemy_support_level", 8},
                                                     {"item_gold_gap", -300}};
    for (const auto& [name, value] : expected) EXPECT_EQ(found[name], value) << name;
    // The result is ordered by key and not by slot, so the same pair of spells gives the same
    // text.
    EXPECT_EQ(found["opponent_spells"].to_text(),
              R"([{"key":"flash","name":"Flash"},{"key":"ignite","name":"Ignite"}])");
}

TEST_F(RuleMetrics, TwoOnOneLaneAreNoOpponent) {
    // Index 5 is the enemy top laner. With him in the middle there are two candidates there and
    // none at the top, so both lanes lose their values, and the player loses the opponent.
    player(5).set("position", "MIDDLE");
    const Json found = metrics();
    for (const char* name : {"enemy_mid_level", "enemy_top_level", "enemy_mid_key", "opponent_key", "level_gap"})
        EXPECT_FALSE(found.contains(name)) << name;
    // Counting the living doesn't depend on lanes.
    EXPECT_TRUE(found.contains("enemy_alive"));
}

TEST_F(RuleMetrics, CountsTheLivingAndTheKills) {
    // Two dead leave three of five enemies alive, and the next to return is the one with the
    // smaller timer, 12.4.
    for (const auto& [index, timer] : {std::pair(6, 30.0), {8, 12.4}}) {
        player(static_cast<std::size_t>(index)).set("isDead", true);
        player(static_cast<std::size_t>(index)).set("respawnTimer", timer);
    }
    EXPECT_EQ(metrics()["ally_alive"], Json(5));
    EXPECT_EQ(metrics()["enemy_alive"], Json(3));
    EXPECT_EQ(metrics()["enemy_next_respawn"], Json(12.4));
    EXPECT_EQ(metrics()["ally_kills"], Json(5));
    // A dead player with a timer of 0 has no known return. He could be the first one back, so the
    // 12.4 of the other isn't given either.
    player(6).set("respawnTimer", 0);
    EXPECT_FALSE(metrics().contains("enemy_next_respawn"));
    // One enemy is cut from the list. Totals disappear for both teams, even for the complete one,
    // but a single opponent can still be named.
    match_.snapshot.set("allPlayers", Json(std::vector<Json>(match_.snapshot["allPlayers"].items().begin(),
                                                             match_.snapshot["allPlayers"].items().end() - 1)));
    for (const char* name : {"ally_alive", "enemy_kills", "item_gold_gap"}) EXPECT_FALSE(metrics().contains(name));
    EXPECT_TRUE(metrics().contains("opponent_key"));
}

TEST_F(RuleMetrics, TellsTheScoreOfDragons) {
    EXPECT_EQ(metrics()["dragon_score"], Json("0比0"));
    match_.happens(R"({"EventName":"DragonKill","DragonType":"Fire","KillerName":"P6"})");
    // The elder isn't part of the score; with it the result below would be 2-2.
    match_.happens(R"({"EventName":"DragonKill","DragonType":"Elder","KillerName":"P6"})");
    match_.happens(R"({"EventName":"DragonKill","DragonType":"Air","KillerName":"P1"})");
    match_.happens(R"({"EventName":"DragonKill","DragonType":"Water","KillerName":"P1"})");
    EXPECT_EQ(metrics()["dragon_score_en"], Json("2-1"));
    // A dragon killed by a minion belongs to no team that could be told from the name, so the
    // whole score is withheld rather than be one short.
    match_.happens(R"({"EventName":"DragonKill","DragonType":"Air","KillerName":"Minion"})");
    EXPECT_FALSE(metrics().contains("dragon_score"));
}

TEST_F(RuleMetrics, KnowsWhatComesNext) {
    // The dragon comes at 645.5 and the match stands at 600, which leaves 45.5 seconds. No cycle
    // is given for the baron, so its value is missing.
    match_.cycles = parsed(R"({"gameId":"7001","available":true,"observedAtMs":999000,"observedGameTime":600.0,
                         "cycles":[{"objective":"dragon","spawnAtGameTime":645.5}]})");
    // Of the remaining 900 gold the player has 650.5, so 249.5 are short.
    match_.readings = parsed(R"({"buildPurchase":{"target":{"itemId":3157,"name":"Zhonya","remainingCost":900}}})");
    match_.snapshot.set("activePlayer", parsed(R"({"currentGold":650.5})"));
    const Json found = metrics();
    EXPECT_EQ(found["dragon_in"], Json(45.5));
    EXPECT_FALSE(found.contains("baron_in"));
    EXPECT_EQ(found["gold_short"], Json(249.5));
    EXPECT_EQ(found["target_item_id"], Json(3157));
    EXPECT_TRUE(found["wave"].is_integer());
    // An item that the player already owns is no target any more.
    match_.readings.member("buildPurchase").member("target").set("owned", true);
    EXPECT_FALSE(metrics().contains("target_item"));
}

TEST_F(RuleMetrics, TheJunglerSweepsRatherThanOthers) {
    const auto give_sweeper = [&](std::size_t index) { player(index).set("items", parsed(R"([{"itemID":3364}])")); };
    // The sweepers of the player and of an enemy don't count, as an ally is looked for.
    for (std::size_t index : {std::size_t{me}, std::size_t{6}}) give_sweeper(index);
    EXPECT_FALSE(metrics().contains("sweeper_ally_key")) << "neither the player nor an enemy";
    // Those who got a sweeper keep it, so each step adds a better choice: the support goes before
    // the top laner, and the jungler before both.
    give_sweeper(0);
    EXPECT_EQ(metrics()["sweeper_ally_key"], Json("garen"));
    give_sweeper(4);
    EXPECT_EQ(metrics()["sweeper_ally_key"], Json("lulu"));
    give_sweeper(1);
    EXPECT_EQ(metrics()["sweeper_ally_key"], Json("vi"));
}

TEST_F(RuleMetrics, ReadsHealthBarsWhileTheyAreFresh) {
    // 450 of 1800 is 25 percent. A maximum of 0 gives no mana value, as there is nothing to divide
    // by.
    match_.snapshot.set("activePlayer", parsed(R"({"championStats":{"currentHealth":450,"maxHealth":1800,
                                             "resourceValue":5,"resourceMax":0}})"));
    // A health of 0 is a real reading and stays, while a share of 1.2 is above a full bar and
    // gives null. The estimate of 0.1 has too little confidence, and the lowest bar of the ally
    // isn't an enemy's, so 25 percent is the lowest.
    match_.receipt = parsed(R"({"observedAtMs":998500,
        "championState":{"ally":{"TOP":{"healthPct":0,"resourcePct":1.2,"ultimateReady":true},
                                 "MID":{"ultimateReady":false}}},
        "hero_health_estimates":[{"team":"enemy","confidence":0.6,"hp_ratio":0.1,"champion":"Nocturne"},
                                 {"team":"enemy","confidence":0.9,"hp_ratio":0.25,"class_name":"Ashe"},
                                 {"team":"enemy","confidence":0.9,"hp_ratio":0.25,"champion":"Nocturne"},
                                 {"team":"ally","confidence":0.9,"hp_ratio":0.05,"champion":"Ahri"}]})");
    const Json found = metrics();
    // Ashe and Nocturne are tied at 25 and Ashe is named. She comes with a class name instead of a
    // champion name, which is accepted too.
    const std::pair<const char*, Json> expected[] = {
        {"my_hp", 25.0},          {"my_mana", {}},           {"ally_top_hp", 0.0},   {"ally_top_mana", {}},
        {"enemy_low_hp", 25.0},   {"enemy_low_key", "ashe"}, {"enemy_adc_hp", 25.0}, {"enemy_jungle_hp", 25.0},
        {"enemy_top_hp", Json()}, {"enemy_low_name", "Ashe"}};
    for (const auto& [name, value] : expected) EXPECT_EQ(found[name], value) << name;
    EXPECT_EQ(found["ally_ult_ready_roles"].to_text(), R"(["TOP"])");

    // One millisecond more makes the receipt too old. The player's own health comes from the
    // snapshot and isn't touched by that.
    match_.receipt.set("observedAtMs", 998499);
    EXPECT_FALSE(metrics().contains("enemy_low_hp"));
    EXPECT_TRUE(metrics().contains("my_hp"));
}

TEST_F(RuleMetrics, ADifferenceOfTeamsIsRemembered) {
    // The memory has to outlive the single calls, since the last known values are kept in it.
    ConditionMemory state;
    const Json rule = parsed(R"({"id":"r","valueSources":[
        {"name":"value1","metric":"level","my":[{"position":"MID","weight":1}],"enemy":[{"position":"MID","weight":1}]},
        {"name":"value2","metric":"cs","my":[{"position":"MID","weight":1}],"enemy":[{"position":"TOP","weight":1}]}]})");
    const auto values = [&] {
        return match_.ask([&](const ConditionContext& context) {
            return rule_value_sources(state, rule, context.pass.match, context.pass.role);
        });
    };
    player(me).set("level", 10);
    // The enemy top laner's creep score is needed for the second value. As long as it was never
    // known, there is no result at all, not even the first value.
    player(5).member("scores").erase("creepScore");
    EXPECT_FALSE(values()) << "one was never known";
    player(5).member("scores").set("creepScore", 70);
    // Level 10 against 8 gives 2 for the player's side, and 50 creeps against 70 give -20, a lead
    // of the enemy.
    EXPECT_EQ(values()->to_text(),
              R"({"value1":{"diff":2.0,"leadSide":"my"},"value2":{"diff":-20.0,"leadSide":"enemy"}})");
    // Now the same gap in the data does no harm, because the difference found before is used.
    player(5).member("scores").erase("creepScore");
    EXPECT_EQ((*values())["value2"]["diff"], Json(-20.0));
    // A rule without sources gets an empty object, which differs from the missing result above.
    EXPECT_EQ(rule_value_sources(state, Json(), LiveMatch(), MatchRole::mid)->to_text(), "{}");
}

TEST(NeededBars, AreThoseOfOthers) {
    // Both the names in a text and the conditions can ask for bars. The player's own health needs
    // none, and a lane state asks for them by its health metric but not by "home".
    const struct {
        const char* rule;
        bool allies, enemies;
    } cases[] = {
        {R"({"text": "{enemy_low_name}"})", false, true},
        {R"({"text": "{ally_adc_mana} {enemy_top_hp}"})", true, true},
        {R"({"text": "{my_hp}", "conditions": [{"kind": "self_vitals", "metric": "health"}]})", false, false},
        {R"({"conditions": [{"kind": "enemy_vitals"}]})", false, true},
        {R"({"conditions": [{"kind": "ally_lane_state", "metric": "health"}]})", true, false},
        {R"({"conditions": [{"kind": "ally_lane_state", "metric": "home"}]})", false, false},
    };
    for (const auto& c : cases) {
        const NeededBars bars = needed_bars(parsed(c.rule));
        EXPECT_EQ(std::pair(bars.allies, bars.enemies), std::pair(c.allies, c.enemies)) << c.rule;
    }
}

// The opponent carries each one in turn, and it is what the player buys next.
TEST_F(RuleMetrics, EveryItemThatTheShopSellsCanBeNamedAndPriced) {
    const Json source = parsed(read_file(test::source_folder() / "resources/sources/items.json").value());
    const Json rule = parsed(R"({"text":"{target_item}: {opponent_item_gold}"})");
    int sold = 0;
    for (const auto& [id, item] : source["items"].members()) {
        // An item has to be on one of these two maps and explicitly purchasable, while it is left
        // out of the store by an explicit false alone. A missing entry counts as being in the
        // store.
        const auto maps = item["maps"].items();
        const bool is_here = std::ranges::any_of(maps, [](const Json& map) { return map == 11 || map == 12; });
        if (!is_here || item["gold"]["purchasable"] != true || item["inStore"] == false) continue;
        ++sold;
        // The items are listed under textual ids, but the match data carries numbers.
        const Json number = parsed(id);
        // Everything is marked as not consumable, even a potion, because the price of a consumable
        // wouldn't be counted.
        player(opponent).set("items", Json::array({Json::object({{"itemID", number}, {"consumable", false}})}));
        match_.readings =
            Json::object({{"buildPurchase", Json::object({{"target", Json::object({{"itemId", number}})}})}});
        const Json found = metrics();
        const RuleMatchDetails details{.metrics = found};
        for (const auto& [language, is_english] : {std::pair("zh", false), {"en", true}}) {
            // The name comes from the item as a target and the price from the opponent's
            // inventory, so one text checks both lookups.
            const auto text = render_custom_rule_text(rule, details, Json(), is_english);
            EXPECT_EQ(text, fmt::format("{}: {}", *item[language].as_text(), *item["gold"]["total"].as_i64())) << id;
        }
    }
    // Without a lower bound the test would also pass if the source changed its form and the loop
    // skipped everything.
    EXPECT_GE(sold, 247);
}

}
}
