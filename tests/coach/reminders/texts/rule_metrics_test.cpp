/*
 * Checks the values that fill the placeholders in a reminder's text. The fixture builds a match of
 * ten equal players, and each test changes a few members and calls metrics(), which gathers them
 * into a new ReminderPass and computes everything again. A value that can't be known is left out
 * or null rather than guessed, and many tests look for just that. Differences between teams are
 * the exception: they go through an engine state that outlives the call and remembers the last
 * known ones.
 */
#include "coach/reminders/texts/rule_metrics.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/texts/value_sources.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// Ten players; the one whose words are told is the mid laner of ORDER.
class RuleMetrics : public ::testing::Test {
protected:
    // The players are laid out by team and then by position, so 0 to 4 are ORDER and 5 to 9 CHAOS,
    // and the opponent of a player is 5 further on. The tests below depend on these indexes.
    RuleMetrics() {
        const char* champions[] = {"Garen",  "LeeSin", "Ahri",  "Ashe", "Leona",
                                   "Darius", "Vi",     "Annie", "Jinx", "Thresh"};
        Json players = Json::array();
        for (const char* team : {"ORDER", "CHAOS"})
            for (const char* position : {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"}) {
                // The size before the push is the index of the player being made, so names and
                // positions stay in step.
                const char* champion = champions[players.size()];
                players.push(
                    Json::object({{"riotId", fmt::format("{}#1", champion)},
                                  {"championName", champion},
                                  {"team", team},
                                  {"position", position},
                                  {"isDead", false},
                                  {"level", 9},
                                  {"items", Json::array()},
                                  {"scores", parsed(R"({"kills":1,"deaths":2,"assists":3,"creepScore":50})")}}));
            }
        snapshot_.set("allPlayers", players);
        snapshot_.set("gameData", Json::object({{"gameTime", 600.0}}));
        snapshot_.set("events", parsed(R"({"Events":[{"EventName":"MinionsSpawning","EventTime":30}]})"));
    }

    // Gives the stored player itself and not a copy, so a test's changes show in the next call of
    // metrics().
    Json& player(std::size_t index) { return snapshot_.member("allPlayers").item(index); }
    void add_event(const char* event) { snapshot_.member("events").member("Events").push(parsed(event)); }
    // The clock stands still at 10000 ms and the game is "7". Observations in the tests are dated
    // against that clock, and cycles_ has to name the same game.
    Json metrics(std::string_view role = "MID") {
        const Json none;
        const ReminderPass pass{.snapshot = snapshot_,
                                .evidence = evidence_,
                                .objective_cycles = cycles_,
                                .rules = none,
                                .role = role,
                                .game_id = "7",
                                .now_ms = 10'000,
                                .receipt = receipt_,
                                .readings = readings_};
        return rule_metrics(pass, std::as_const(snapshot_)["allPlayers"][me]);
    }

    static constexpr int me = 2, opponent = 7;
    Json snapshot_ = Json::object(), evidence_ = parsed(R"({"lcuRuntime":{"gameVersion":"16.24.3.1"}})");
    // These stay null until a test fills them, so the other tests also cover a match without such
    // data.
    Json cycles_, receipt_, readings_;
};

TEST_F(RuleMetrics, ComparesThePlayerWithTheOpponent) {
    player(me).set("level", 7);
    // The item marked as consumable adds nothing, so the opponent's items are worth the 300 of the
    // first one. The player has none, which makes both gold gaps -300.
    player(opponent).set("items", parsed(R"([{"itemID":1001,"consumable":false},{"itemID":2003,"consumable":true}])"));
    player(opponent).set("runes", parsed(R"({"keystone":{"displayName":"Electrocute"}})"));
    player(opponent).set("summonerSpells", parsed(R"({"summonerSpellOne":{"displayName":"Ignite"},
                                                      "summonerSpellTwo":{"displayName":"Flash"}})"));
    const Json found = metrics();
    // The level gap is the player's minus the opponent's, 7 - 9 = -2, so a negative number means
    // being behind.
    const std::pair<const char*, Json> expected[] = {{"my_level", 7},
                                                     {"my_kda", "1/2/3"},
                                                     {"opponent_key", "annie"},
                                                     {"level_gap", -2.0},
                                                     {"cs_gap", 0.0},
                                                     {"opponent_item_gold", 300},
                                                     {"gold_gap", -300.0},
                                                     {"opponent_keystone", "Electrocute"},
                                                     {"enemy_mid_key", "annie"},
                                                     {"ally_jungler_key", "leesin"},
                                                     {"enemy_support_level", 9},
                                                     {"item_gold_gap", -300}};
    for (const auto& [name, value] : expected) EXPECT_EQ(found[name], value) << name;
    // Flash comes first though it was given second: the spells are sorted, and the order of the
    // two slots doesn't matter.
    EXPECT_EQ(found["opponent_spells"].to_text(),
              R"([{"key":"flash","name":"Flash"},{"key":"ignite","name":"Ignite"}])");
}

TEST_F(RuleMetrics, TwoOnOneLaneAreNoOpponent) {
    // The top laner of CHAOS now also claims the middle, which leaves two there and nobody on top.
    // Neither lane can be told, and the opponent goes with them, but counting the living needs no
    // positions.
    player(5).set("position", "MIDDLE");
    const Json found = metrics();
    for (const char* name : {"enemy_mid_level", "enemy_top_level", "enemy_mid_key", "opponent_key", "level_gap"})
        EXPECT_FALSE(found.contains(name)) << name;
    EXPECT_TRUE(found.contains("enemy_alive"));
}

TEST_F(RuleMetrics, CountsTheLivingAndTheKills) {
    // Vi and Jinx, two of CHAOS, are dead. That leaves 5 - 2 = 3 alive, and the next to return is
    // the one with the shorter timer, 12.4.
    for (const auto& [index, timer] : {std::pair(6, 30.0), {8, 12.4}}) {
        player(static_cast<std::size_t>(index)).set("isDead", true);
        player(static_cast<std::size_t>(index)).set("respawnTimer", timer);
    }
    EXPECT_EQ(metrics()["ally_alive"], Json(5));
    EXPECT_EQ(metrics()["enemy_alive"], Json(3));
    EXPECT_EQ(metrics()["enemy_next_respawn"], Json(12.4));
    EXPECT_EQ(metrics()["ally_kills"], Json(5.0));
    // Jinx still has 12.4 seconds, but a dead player without a usable timer might return sooner,
    // so nothing is told.
    player(6).set("respawnTimer", 0);
    EXPECT_FALSE(metrics().contains("enemy_next_respawn"));
    // With nine players the totals of a team would be wrong and are left out. The player dropped
    // is the last, the support of CHAOS, so the opponent in the middle is still known.
    snapshot_.set("allPlayers", Json(std::vector<Json>(snapshot_["allPlayers"].items().begin(),
                                                       snapshot_["allPlayers"].items().end() - 1)));
    for (const char* name : {"ally_alive", "enemy_kills", "item_gold_gap"}) EXPECT_FALSE(metrics().contains(name));
    EXPECT_TRUE(metrics().contains("opponent_key"));
}

TEST_F(RuleMetrics, TellsTheScoreOfDragons) {
    EXPECT_EQ(metrics()["dragon_score"], Json("0比0"));
    // Vi's team takes a Fire and an Elder dragon, and LeeSin's takes two others. The Elder doesn't
    // count, so the score is 2-1 and not 2-2.
    add_event(R"({"EventName":"DragonKill","DragonType":"Fire","KillerName":"Vi"})");
    add_event(R"({"EventName":"DragonKill","DragonType":"Elder","KillerName":"Vi"})");
    add_event(R"({"EventName":"DragonKill","DragonType":"Air","KillerName":"LeeSin"})");
    add_event(R"({"EventName":"DragonKill","DragonType":"Water","KillerName":"LeeSin"})");
    EXPECT_EQ(metrics()["dragon_score_en"], Json("2-1"));
    // This killer is none of the players, so the dragon belongs to no team. The score disappears
    // instead of leaving one out.
    add_event(R"({"EventName":"DragonKill","DragonType":"Air","KillerName":"Minion"})");
    EXPECT_FALSE(metrics().contains("dragon_score"));
}

TEST_F(RuleMetrics, KnowsWhatComesNext) {
    // Observed one second before the clock of metrics() and for the same game. The dragon is due
    // at 645.5 and the game stands at 600, which gives 45.5 seconds. Baron has no cycle and
    // therefore no value.
    cycles_ = parsed(R"({"gameId":"7","available":true,"observedAtMs":9000,"observedGameTime":600.0,
                         "cycles":[{"objective":"dragon","spawnAtGameTime":645.5}]})");
    readings_ = parsed(R"({"buildPurchase":{"target":{"itemId":3157,"name":"Zhonya","remainingCost":900}}})");
    snapshot_.set("activePlayer", parsed(R"({"currentGold":650.5})"));
    const Json found = metrics();
    EXPECT_EQ(found["dragon_in"], Json(45.5));
    EXPECT_FALSE(found.contains("baron_in"));
    // The remaining cost less the gold in hand: 900 - 650.5.
    EXPECT_EQ(found["gold_short"], Json(249.5));
    EXPECT_EQ(found["target_item_id"], Json(3157));
    EXPECT_TRUE(found["wave"].is_integer());
    // An item already owned is no longer a target, though its other members are unchanged.
    readings_.member("buildPurchase").member("target").set("owned", true);
    EXPECT_FALSE(metrics().contains("target_item"));
}

TEST_F(RuleMetrics, TheJunglerSweepsRatherThanOthers) {
    const auto give_sweeper = [&](std::size_t index) { player(index).set("items", parsed(R"([{"itemID":3364}])")); };
    // The player and an enemy jungler get the item first, and neither may be named as the ally who
    // has it.
    for (std::size_t index : {std::size_t{me}, std::size_t{6}}) give_sweeper(index);
    EXPECT_FALSE(metrics().contains("sweeper_ally_key")) << "neither the player nor an enemy";
    give_sweeper(0);
    EXPECT_EQ(metrics()["sweeper_ally_key"], Json("garen"));
    // Earlier holders keep theirs, so each step tests a preference: the support goes before the
    // top laner, and below the jungler before both. The order of the list would have kept Garen.
    give_sweeper(4);
    EXPECT_EQ(metrics()["sweeper_ally_key"], Json("leona"));
    give_sweeper(1);
    EXPECT_EQ(metrics()["sweeper_ally_key"], Json("leesin"));
}

TEST_F(RuleMetrics, ReadsHealthBarsWhileTheyAreFresh) {
    // 450 of 1800 is 25 percent. A maximum of 0 gives no mana at all, so nothing is divided by it.
    snapshot_.set("activePlayer", parsed(R"({"championStats":{"currentHealth":450,"maxHealth":1800,
                                             "resourceValue":5,"resourceMax":0}})"));
    // Vi's 10 percent has too little confidence, and the ally's 5 percent doesn't count for the
    // enemy. Jinx and Vi then tie at 25, and the first listed is told. A champion may be named by
    // class_name or by champion.
    receipt_ = parsed(R"({"observedAtMs":8500,
        "championState":{"ally":{"TOP":{"healthPct":0,"resourcePct":1.2,"ultimateReady":true},
                                 "MID":{"ultimateReady":false}}},
        "hero_health_estimates":[{"team":"enemy","confidence":0.6,"hp_ratio":0.1,"champion":"Vi"},
                                 {"team":"enemy","confidence":0.9,"hp_ratio":0.25,"class_name":"Jinx"},
                                 {"team":"enemy","confidence":0.9,"hp_ratio":0.25,"champion":"Vi"},
                                 {"team":"ally","confidence":0.9,"hp_ratio":0.05,"champion":"Ahri"}]})");
    const Json found = metrics();
    // Reading a missing name gives null, so the empty entries hold for values left out. A health
    // of 0 is a real value and must not be taken for one of those.
    const std::pair<const char*, Json> expected[] = {
        {"my_hp", 25.0},          {"my_mana", {}},           {"ally_top_hp", 0.0},   {"ally_top_mana", {}},
        {"enemy_low_hp", 25.0},   {"enemy_low_key", "jinx"}, {"enemy_adc_hp", 25.0}, {"enemy_jungle_hp", 25.0},
        {"enemy_top_hp", Json()}, {"enemy_low_name", "Jinx"}};
    for (const auto& [name, value] : expected) EXPECT_EQ(found[name], value) << name;
    EXPECT_EQ(found["ally_ult_ready_roles"].to_text(), R"(["TOP"])");

    // At 8500 the receipt was 1500 ms old and still fresh, so one millisecond more is too much.
    // The player's own health comes from the snapshot and stays.
    receipt_.set("observedAtMs", 8499);
    EXPECT_FALSE(metrics().contains("enemy_low_hp"));
    EXPECT_TRUE(metrics().contains("my_hp"));
}

TEST_F(RuleMetrics, ADifferenceOfTeamsIsRemembered) {
    // Has to live outside the lambda, because the remembered differences are kept in it from call
    // to call.
    ReminderEngineState state;
    const Json rule = parsed(R"({"id":"r","valueSources":[
        {"name":"value1","metric":"level","my":[{"position":"MID","weight":1}],"enemy":[{"position":"MID","weight":1}]},
        {"name":"value2","metric":"cs","my":[{"position":"MID","weight":1}],"enemy":[{"position":"TOP","weight":1}]}]})");
    const auto values = [&] {
        return rule_value_sources(state, rule, snapshot_, std::as_const(snapshot_)["allPlayers"][me], "MID", evidence_);
    };
    player(me).set("level", 11);
    player(5).member("scores").erase("creepScore");
    // The level difference could be told, but one missing source holds back all the values of the
    // rule.
    EXPECT_FALSE(values()) << "one was never known";
    player(5).member("scores").set("creepScore", 70);
    // Each side is weighted by 1, so the values are 11 - 9 = 2 and 50 - 70 = -20. The sign decides
    // which side leads.
    EXPECT_EQ(values()->to_text(),
              R"({"value1":{"diff":2.0,"leadSide":"my"},"value2":{"diff":-20.0,"leadSide":"enemy"}})");
    player(5).member("scores").erase("creepScore");
    // The creep score is missing again as at first, but now the last known difference stands in
    // for it.
    EXPECT_EQ((*values())["value2"]["diff"], Json(-20.0));
    // A rule without sources succeeds with an empty object, which differs from the failure above,
    // and the values remembered for the other rule don't leak into it.
    EXPECT_EQ(rule_value_sources(state, {}, snapshot_, {}, "MID", {})->to_text(), "{}");
}

// The player's own health doesn't count, matching the test above where it outlasts a stale
// receipt. A text without placeholders gives false.
TEST(VitalsPlaceholders, AreThoseOfOthers) {
    const std::pair<const char*, bool> cases[] = {{"{enemy_low_name}", true},
                                                  {"{ally_adc_mana}", true},
                                                  {"{enemy_top_hp}", true},
                                                  {"{my_hp}", false},
                                                  {"", false}};
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(text_uses_vitals_placeholders(Json::object({{"text", text}})), expected) << text;
}

}
}
