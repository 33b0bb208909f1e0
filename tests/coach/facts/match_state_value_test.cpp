/*
 * Builds a live snapshot of two equal teams, changes it event by event, and checks the chances
 * computed from it, the model behind them and the line of text under them. The fixture keeps one
 * snapshot and one evaluator state for a whole test, so a look at the match depends on the looks
 * before it. The model tests need no snapshot and read small documents of their own. The display
 * tests add a second state on top of the same snapshot and hand in the probability themselves, so
 * their results don't depend on the model's weights.
 */
#include "coach/facts/match_state_value.hpp"
#include <gmock/gmock.h>
#include "coach/facts/value_model.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;
using testing::Not;

// Roster and active player must show the same level, or the teams would no longer be equal.
constexpr int equal_level = 9;

// Ten players who are equal in everything that counts
struct MatchStateValueTest : testing::Test {
    // Players 0 to 4 are ORDER and 5 to 9 are CHAOS. With everything else alike, what a test finds
    // in a group comes from the events it adds.
    MatchStateValueTest() {
        for (int i = 0; i < 10; ++i)
            snapshot.member("allPlayers")
                .push(Json::object({{"riotId", fmt::format("P{}#EUW", i)},
                                    {"riotIdGameName", fmt::format("P{}", i)},
                                    {"riotIdTagLine", "EUW"},
                                    {"team", i < 5 ? "ORDER" : "CHAOS"},
                                    {"championName", "Ahri"},
                                    {"isDead", false},
                                    {"respawnTimer", 0.0},
                                    {"level", equal_level},
                                    {"items", parsed(R"([{"itemID": 1001, "price": 300, "count": 1, "slot": 0}])")},
                                    {"scores", parsed(R"({"kills": 0, "deaths": 0, "assists": 0, "creepScore": 60,
                                                          "wardScore": 0.0})")}}));
        play_as(0);
    }
    // Changes the point of view and leaves the roster alone. The riotId has to match a roster
    // entry, since the side is found through it: 0 looks from ORDER, 7 from CHAOS.
    void play_as(int player) {
        snapshot.set("activePlayer",
                     Json::object({{"riotId", fmt::format("P{}#EUW", player)}, {"level", equal_level}}));
    }
    // Ids count up from 1 because GameStart already holds 0. The caller's object carries what
    // belongs to the kind of event, such as DragonType or VictimName.
    void happens(const char* name, double time, const std::string& killer, Json more = Json::object()) {
        more.set("EventID", next_event++);
        more.set("EventName", name);
        more.set("EventTime", time);
        more.set("KillerName", killer);
        snapshot.member("events").member("Events").push(std::move(more));
    }
    // Moves the clock and evaluates with the state kept from earlier calls. Some tests drop the
    // result of at(100): they want what that early look leaves in the state, because a first look
    // as late as 600 can't tell the economy yet.
    Json at(double time) {
        snapshot.member("gameData").set("gameTime", time);
        return evaluate_match_state_value(live_match(snapshot), state);
    }
    std::string reason_at(double time) { return std::string(at(time)["reason"].as_text().value_or("")); }

    Json snapshot =
        parsed(R"({"gameData": {"gameMode": "CLASSIC", "mapNumber": 11, "gameVersion": "16.15.1"}, "allPlayers": [],
                               "events": {"Events": [{"EventID": 0, "EventName": "GameStart", "EventTime": 0.03}]}})");
    MatchStateValueState state;
    int next_event = 1;
};

TEST_F(MatchStateValueTest, DragonsRaiseTheChancesOfWhoTookThem) {
    at(100);
    for (const double time : {400.0, 700.0}) happens("DragonKill", time, "P1", parsed(R"({"DragonType": "Fire"})"));
    const Json ours = at(900);
    EXPECT_NEAR(ours["p"].as_f64().value(), 0.6349, 0.00005);
    EXPECT_TRUE(ours["missing"].empty()) << ours["missing"].to_text();
    play_as(7);
    // The same state, time and events seen from the other side: the two chances add up to 1
    // (0.6349 + 0.3651), and the objectives group changes its sign exactly.
    const Json theirs = at(900);
    EXPECT_NEAR(theirs["p"].as_f64().value(), 0.3651, 0.00005);
    EXPECT_EQ(theirs["groups"]["objectives"].as_f64(), -ours["groups"]["objectives"].as_f64().value());
}

TEST_F(MatchStateValueTest, ATurretEndsAStreakAndBeginsNone) {
    at(100);
    for (const double time : {300.0, 400.0, 500.0})
        happens("ChampionKill", time, "P2", parsed(R"({"VictimName": "P6", "Assisters": []})"));
    // P2 now has three kills without dying. The turret's kill of P8 must not count as a streak of
    // its own, so the bounty is P2's alone, and positive because P2 is on the player's side.
    happens("ChampionKill", 600, "Turret_T1_C_05_A", parsed(R"({"VictimName": "P8", "Assisters": []})"));
    EXPECT_NEAR(at(900)["groups"]["bounty"].as_f64().value(), 0.0900, 0.00005);
    // A minion is no champion, yet this death ends P2's streak and the group falls back to 0.
    happens("ChampionKill", 700, "Minion_T200L1S05N0049", parsed(R"({"VictimName": "P2", "Assisters": []})"));
    EXPECT_EQ(at(900)["groups"]["bounty"].as_f64(), 0);
    // This killer is neither in the roster nor a turret or minion, so the difference is reported
    // as missing rather than guessed.
    happens("ChampionKill", 800, "Somebody", parsed(R"({"VictimName": "P2", "Assisters": []})"));
    EXPECT_THAT(at(900)["missing"].items(), Contains(Json("shutdown_heads_diff")));
}

TEST_F(MatchStateValueTest, WhatTheGameDoesNotTellIsNamed) {
    EXPECT_EQ(reason_at(600), "economy_unavailable") << "nobody knows yet since when nobody has bought";
    EXPECT_EQ(reason_at(900), "");
    // The fallen turret's name shows no team. That P1 took it isn't enough to settle the side, so
    // the gold from towers is unknown and the economy with it.
    happens("TurretKilled", 880, "P1", parsed(R"({"TurretKilled": "Turret_X"})"));
    const Json sample = at(900);
    EXPECT_EQ(sample["reason"], Json("economy_unavailable"));
    EXPECT_THAT(sample["missing"].items(), Contains(Json("event_team_unknown")));
    EXPECT_THAT(sample["missing"].items(), Contains(Json("tower_gold_diff")));

    // From here the roster's faults decide the reason, although the unreadable turret is still
    // among the events. Moving player 3 to CHAOS makes it four against six.
    snapshot.member("allPlayers").item(3).set("team", "NEUTRAL");
    EXPECT_EQ(reason_at(901), "team_unknown");
    snapshot.member("allPlayers").item(3).set("team", "CHAOS");
    EXPECT_EQ(reason_at(901), "team_size_invalid");
    snapshot.erase("allPlayers");
    EXPECT_EQ(reason_at(901), "roster_missing");
    snapshot.erase("gameData");
    // Called directly because at() would write a gameTime again. The roster is still gone too, so
    // the missing time is the reason that comes first.
    EXPECT_EQ(evaluate_match_state_value(live_match(snapshot), state)["reason"], Json("game_time_missing"));
}

TEST_F(MatchStateValueTest, AStructureFallsForTheOtherTeam) {
    at(100);
    happens("TurretKilled", 700, "Minion_T100L1S05N0049", parsed(R"({"TurretKilled": "Turret_TChaos_L1_P3_2"})"));
    happens("InhibKilled", 800, "P1", parsed(R"({"InhibKilled": "Barracks_T2_C1"})"));
    // The inhibitor fell at 800 and stands again after 300 seconds, at 1100. One second before
    // that it still counts, one second after it doesn't, while the turret stays down.
    const double down = at(1099)["groups"]["structures"].as_f64().value();
    EXPECT_GT(down, 0);
    EXPECT_LT(at(1101)["groups"]["structures"].as_f64().value(), down) << "it stands again";
}

TEST(ValueModelTest, WeightsChangeWithTheClock) {
    const auto model = ValueModel::read(R"({"model_version": "1", "time_knots_min": [1, 5, 10], "logit_clip": 2,
        "forms": {"win": {"kind": "logit", "intercept": 0.5, "terms": [
            {"feature": "kills", "divisor": 2, "group": "people", "coef": [1, 2, 4.0]}]}}})");
    ASSERT_TRUE(model);
    // Two kills over the divisor 2 give 1, so the sum is the intercept 0.5 plus the coefficient of
    // that minute. Minute 3 lies halfway between the knots 1 and 5, which gives 1.5 and a sum of
    // 2. Before the first knot and after the last the outer coefficient holds: 1 at minute 0.5, 4
    // at minute 60.
    const auto sum = [&](double minute) { return model->evaluate("win", {{"kills", 2}}, minute)->sum; };
    const std::pair<double, double> cases[] = {{0.5, 1.5}, {1, 1.5}, {3, 2}, {5, 2.5}, {7.5, 3.5}, {60, 4.5}};
    for (const auto& [minute, expected] : cases) EXPECT_DOUBLE_EQ(sum(minute), expected) << minute;
    // The sum of 4.5 is clipped to 2 before it becomes a probability, while sum itself keeps the
    // unclipped value.
    EXPECT_DOUBLE_EQ(model->evaluate("win", {{"kills", 2}}, 60)->probability.value(), 1 / (1 + std::exp(-2)));
    // A feature that isn't given counts as 0, but one that isn't finite or a form that doesn't
    // exist gives no result.
    EXPECT_DOUBLE_EQ(model->evaluate("win", {}, 1)->groups.at("people"), 0);
    EXPECT_FALSE(model->evaluate("win", {{"kills", INFINITY}}, 1));
    EXPECT_FALSE(model->evaluate("lose", {}, 1));
}

TEST(ValueModelTest, AnUnsoundDocumentIsNoModel) {
    // Every fault below changes one place of this document, so it has to be valid itself. Its
    // negative divisor is allowed; zero isn't. Knots must rise, and a term needs one coefficient
    // for each knot, here two.
    const Json sound = parsed(R"({"model_version": "1", "time_knots_min": [1, 5], "logit_clip": 2, "forms":
        {"win": {"kind": "linear", "intercept": 0, "terms": [
            {"feature": "a", "divisor": -2.5, "group": "b", "coef": [1, 2]}]}}})");
    EXPECT_TRUE(ValueModel::read(sound.to_text()));
    EXPECT_TRUE(ValueModel::embedded());
    const std::pair<const char*, Json> faults[] = {{"/model_version", ""},
                                                   {"/time_knots_min", parsed("[5, 5]")},
                                                   {"/time_knots_min", Json::array()},
                                                   {"/logit_clip", 0},
                                                   {"/forms", Json::object()},
                                                   {"/forms/win/kind", "Linear"},
                                                   {"/forms/win/intercept", nullptr},
                                                   {"/forms/win/terms/0/divisor", 0},
                                                   {"/forms/win/terms/0/group", ""},
                                                   {"/forms/win/terms/0/coef", parsed("[1]")}};
    for (const auto& [place, value] : faults)
        EXPECT_FALSE(ValueModel::read(changed_at(sound, place, value).to_text())) << place;
}

// What the line under the chances says
struct MatchValueDisplayTest : MatchStateValueTest {
    // Feeds the display a chance of the test's choosing at a given game time. Looks must follow
    // the clock, as a time that runs backwards is taken for another match.
    void look(double time, double p, bool usable = true) {
        snapshot.member("gameData").set("gameTime", time);
        match_value_display_payload(display, live_match(snapshot), Json::object({{"usable", usable}, {"p", p}}), 1000);
    }
    std::string summary() const { return display.summary ? display.summary->text : ""; }
    MatchValueDisplayState display;
};

TEST_F(MatchValueDisplayTest, EventsThatCameTogetherAreOneLine) {
    look(599, 0.5);
    happens("TurretKilled", 600, "P1", parsed(R"({"TurretKilled": "Turret_T2_L_03_A"})"));
    happens("ChampionKill", 602, "P1", parsed(R"({"VictimName": "P6"})"));
    happens("ChampionKill", 603, "P7", parsed(R"({"VictimName": "P2"})"));
    happens("ChampionKill", 604, "P1", parsed(R"({"VictimName": "P7"})"));
    look(604, 0.53);
    EXPECT_EQ(summary(), "") << "more may follow";
    // Eight seconds after the last event the group is closed. P1 killed twice and P2 died once,
    // and the change counts from the look before the first event: 0.56 - 0.50 gives +6, not the +3
    // since 604.
    look(612, 0.56);
    EXPECT_EQ(summary(), "推掉 1 座塔，换掉 2 个，倒了 1 个　局势 +6");
    EXPECT_EQ(display.summary->game_time, 612);
    // The line was made at 612. It still stands after 19 seconds and is gone after 20.
    look(631, 0.56);
    EXPECT_NE(summary(), "");
    look(632, 0.56);
    EXPECT_EQ(summary(), "") << "old news";
}

TEST_F(MatchValueDisplayTest, OnlyWhatMovedTheChancesIsTold) {
    // The chance before the event is 0.55, so 0.68 gives +13 and 0.40 gives -15. A change of 2
    // points is left out and one of 3 is told. Atakhan gets no line even with 13 points.
    const std::tuple<const char*, double, double, const char*> cases[] = {
        {"BaronKill", 0.68, 8, "拿下大龙　局势 +13"},      {"BaronKill", 0.57, 8, ""},
        {"BaronKill", 0.58, 8, "拿下大龙　局势 +3"},       {"BaronKill", 0.68, 19, ""},  // nobody looked in time
        {"RiftHeraldKill", 0.40, 9, "拿下先锋　局势 -15"}, {"AtakhanKill", 0.68, 8, ""}};
    for (const auto& [name, after, seconds, expected] : cases) {
        // Display and events start empty for each case, but the event ids go on counting.
        display = {};
        snapshot.member("events").set("Events", Json::array());
        look(1499, 0.55);
        happens(name, 1500, "P1");
        look(1500.5, 0.56);
        look(1500 + seconds, after);
        EXPECT_EQ(summary(), expected) << name << after;
    }
}

TEST_F(MatchValueDisplayTest, AnotherMatchBeginsAnew) {
    happens("BaronKill", 1500, "P1");
    look(1501, 0.5);
    look(1509, 0.7);
    EXPECT_EQ(summary(), "") << "it had happened before the first look";
    EXPECT_EQ(display.history.size(), 2u);
    // The clock jumps from 1509 back to 20, so history and seen ids are dropped. Ids start over in
    // a new match, and an old id:1 could be mistaken for its first event.
    look(20, 0.5);
    EXPECT_EQ(display.history.size(), 1u);
    EXPECT_THAT(display.seen, Not(Contains("id:1")));
}

}
}
