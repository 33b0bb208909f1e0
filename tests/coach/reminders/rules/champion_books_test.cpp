/*
 * Rules can belong to a champion's book, and these tests decide when such a book applies to a
 * match. A context is built from the live match first: own champion, lane opponent, enemies and
 * role. Book conditions are then checked for validity and matched against that context separately,
 * and the verdict on a whole rule also weighs its roles and the list of owners that are switched
 * off.
 */
#include "coach/reminders/rules/champion_books.hpp"
#include <gtest/gtest.h>
#include "coach/context/lane_assignment.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {

namespace {

// Lux is in neither of the two teams although she stands in mid, so she must turn up neither as an
// enemy nor as the lane opponent.
const Json snapshot = parsed(R"({
    "activePlayer": {"summonerName": "Me"},
    "allPlayers": [
        {"summonerName": "Me", "team": "ORDER", "championName": "Ahri", "position": "MIDDLE"},
        {"summonerName": "A", "team": "CHAOS", "championName": "Zed", "position": "MIDDLE"},
        {"summonerName": "B", "team": "CHAOS", "championName": "Wukong", "position": "TOP"},
        {"summonerName": "C", "team": "NEUTRAL", "championName": "Lux", "position": "MIDDLE"}]})");

ReminderBookContext context_with(std::string_view evidence = "{}") {
    return build_reminder_book_context("7001", read_match_with_lanes(snapshot, parsed(evidence)), MatchRole::mid);
}

}

TEST(ChampionBooks, KnowWhoMeetsWhom) {
    const ReminderBookContext context = context_with();
    EXPECT_EQ(context.own_champion, "ahri");
    EXPECT_EQ(context.lane_opponent, "zed");
    // Champions are held by key, not by display name: Wukong becomes monkeyking.
    EXPECT_EQ(context.enemies, (std::set<std::string, std::less<>>{"monkeyking", "zed"}));

    // The player says that another champion is there too.
    EXPECT_EQ(context_with(R"({"laneCorrections":{"enemyLaneAssignments":{"MID":"Wukong"}}})").lane_opponent,
              "monkeyking");
    // Without a match id there is no context at all, however good the match data is.
    EXPECT_EQ(build_reminder_book_context("", live_match(snapshot), MatchRole::mid), ReminderBookContext());
    Json spectator = snapshot;
    // The first player is the active one. Outside the two teams he has no enemies, and the context
    // stays empty.
    spectator.member("allPlayers").item(0).set("team", "NEUTRAL");
    EXPECT_EQ(build_reminder_book_context("7001", live_match(spectator), MatchRole::mid), ReminderBookContext());
}

TEST(ChampionBooks, AreForTheChampionsThatTheyName) {
    using enum BookVerdict;
    struct Case {
        const char* condition;
        bool valid;
        BookMatch match;
    };
    // The number grows with how closely a condition names the match-up: 1 for the own champion, 2
    // with an opponent class, 3 with a lane opponent. It stays 0 if the own champion is wrong.
    // Validity is a separate question: an opponent without an own champion is invalid and still
    // gets a match.
    const Case cases[] = {
        {"{}", true, {0, matches}},
        {R"({"ownChampion":"Ahri"})", true, {1, matches}},
        {R"({"ownChampion":"Lux"})", true, {0, differs}},
        {R"({"ownChampion":"Ahri","laneOpponent":"Zed"})", true, {3, matches}},
        {R"({"ownChampion":"Ahri","laneOpponent":"Wukong"})", true, {3, differs}},
        {R"({"ownChampion":"Ahri","opponentClass":"assassin"})", true, {2, matches}},
        {R"({"ownChampion":"Ahri","opponentClass":"late_scaling"})", true, {2, differs}},
        {R"({"ownChampion":"Ahri","opponentClass":"early_gank"})", true, {2, differs}},
        {R"({"ownChampion":"Ahri","opponentClass":"tank"})", false, {2, differs}},
        {R"({"ownChampion":"Ahri","laneOpponent":"Zed","opponentClass":"assassin"})", false, {3, matches}},
        {R"({"laneOpponent":"Zed"})", false, {3, matches}},
        {R"({"ownChampion":"Nobody"})", false, {0, differs}},
        {R"({"ownChampion":"Ahri","compare":"gte"})", false, {1, matches}},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(is_valid_champion_book_condition(parsed(c.condition)), c.valid) << c.condition;
        EXPECT_EQ(match_reminder_book_condition(context_with(), parsed(c.condition)), c.match) << c.condition;
    }
    // An empty Json value is not the empty object of the first row, which is valid.
    EXPECT_FALSE(is_valid_champion_book_condition({}));
}

TEST(ChampionBooks, WaitForAnOpponentWhoIsInTheOtherTeam) {
    ReminderBookContext context = context_with();
    // The enemies are still known. Zed is among them and may yet turn out to be the opponent, so
    // the answer waits; Lux isn't, so it is final.
    context.lane_opponent.reset();
    const auto verdict = [&](const char* opponent) {
        return match_reminder_book_condition(context, Json::object({{"laneOpponent", opponent}})).verdict;
    };
    EXPECT_EQ(verdict("Zed"), BookVerdict::pending);
    EXPECT_EQ(verdict("Lux"), BookVerdict::differs);
}

TEST(ChampionBooks, TrustTheBookOfTheMatchAboutItsOpponent) {
    ReminderBookContext context = context_with();
    const Json early = parsed(R"({"opponentClass":"early_gank"})"),
               assassin = parsed(R"({"opponentClass":"assassin"})");
    // The match-up gives Zed another class than the built-in one, and its word counts: assassin,
    // which matched without it, now differs.
    const Json matchup = parsed(R"({"opponent":"Zed","opponentClass":"early_gank"})");
    EXPECT_EQ(match_reminder_book_condition(context, assassin, matchup).verdict, BookVerdict::differs);
    context.role = "JUNGLE";
    EXPECT_EQ(match_reminder_book_condition(context, early, matchup).verdict, BookVerdict::matches);
    // The same question without the match-up differs, so the match above came from the match-up
    // and not from the new role.
    EXPECT_EQ(match_reminder_book_condition(context, early).verdict, BookVerdict::differs);
}

TEST(ChampionBooks, HoldOnlyWhileTheirOwnerIsSwitchedOn) {
    const Json rule = parsed(R"({"championBook":{"ownChampion":"Ahri"},"roles":["MID"]})");
    // These lists name the owners that are switched off: a champion's key for his own book,
    // general for a book that names no champion.
    const std::vector<std::string> none, ahri{"ahri"}, general{"general"};
    const ReminderBookContext context = context_with();
    EXPECT_EQ(rule_champion_book_verdict(context, rule, {}, none).verdict, BookVerdict::matches);
    EXPECT_EQ(rule_champion_book_verdict(context, rule, {}, ahri).verdict, BookVerdict::differs);
    EXPECT_EQ(rule_champion_book_verdict(context, parsed(R"({"championBook":{}})"), {}, general).verdict,
              BookVerdict::differs);
    // Nothing is switched off here, but the rule is for top and the context for mid.
    EXPECT_EQ(rule_champion_book_verdict(context, parsed(R"({"championBook":{},"roles":["TOP"]})"), {}, none).verdict,
              BookVerdict::differs);
    // A rule without a championBook isn't taken for one with an empty book, and differs even with
    // nothing switched off.
    EXPECT_EQ(rule_champion_book_verdict(context, parsed("{}"), {}, none).verdict, BookVerdict::differs);
}

}
