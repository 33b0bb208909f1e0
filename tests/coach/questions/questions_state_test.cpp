/*
 * Checks what the coach keeps about live questions and whom it takes to be playing. A history
 * remembers issued decisions, judges the copies that come back and hands out receipts; a follow-up
 * memory holds the gist of the last answer for a minute; the team lists come from the client or
 * from the game. Times are passed in as plain numbers, so the tests reach the limits exactly
 * without waiting.
 */
#include "coach/questions/questions_state.hpp"
#include <gmock/gmock.h>
#include "coach/questions/team_lists.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

// Decisions differ only in the number at the end of the event key; each expires at 5000.
Json decision(int number) {
    Json made = parsed(R"({"schemaVersion": "live_question_answer_v2", "gameId": "7", "expiresAtMs": 5000,
        "answer": {"kind": "team_plan", "voiceLine": "Go.", "caption": "Go now.", "evidence": {"etaS": 50.0}}})");
    made.set("eventKey", fmt::format("live-question:lq-1000-{}", number));
    return made;
}
// Carries the same event key as decision() of the same number, which ties a report to what was
// issued.
Json report(int number) {
    const std::string id = fmt::format("lq-1000-{}", number);
    return Json::object(
        {{"requestId", id}, {"eventKey", "live-question:" + id}, {"outcome", "played"}, {"textToStartMs", 9}});
}

TEST(LiveAnswerHistory, KnowsWhatWasIssued) {
    LiveAnswerHistory history;
    history.remember(decision(1));
    Json from_page = decision(1);
    // 50 and 50.0 must count as the same number, so a comparison of the texts wouldn't do.
    from_page.member("answer").member("evidence").set("etaS", 50);  // as a page writes it
    EXPECT_EQ(history.state_of(from_page, 4999), "accepted");
    // The time of expiry is itself too late, while 4999 still passes.
    EXPECT_EQ(history.state_of(from_page, 5000), "expired");
    from_page.set("role", "TOP");
    EXPECT_EQ(history.state_of(from_page, 0), "decision_changed");
    from_page.member("answer").set("voiceLine", "Buy this.");
    // The role is still changed as well, so a changed answer is named before a changed role.
    EXPECT_EQ(history.state_of(from_page, 0), "answer_changed");
    EXPECT_EQ(history.state_of(decision(2), 0), "not_issued");
    // With the first this makes seventeen, one more than is kept, so the oldest drops out.
    for (int i = 2; i <= 17; ++i) history.remember(decision(i));
    EXPECT_EQ(history.state_of(decision(1), 0), "not_issued") << "sixteen are kept";
}

TEST(LiveAnswerHistory, GivesOneReceiptForEach) {
    LiveAnswerHistory history;
    // The flag asks for a receipt and the last argument gives the timings it will carry; decision
    // 2 does without both.
    history.remember(decision(1), true, parsed(R"({"gather": 3})"));
    history.remember(decision(2));
    const auto receipt = history.take_receipt(report(1));
    ASSERT_TRUE(receipt);
    EXPECT_EQ((*receipt)["voiceLine"], Json("Go."));
    EXPECT_EQ((*receipt)["timingsMs"], parsed(R"({"gather": 3})"));
    EXPECT_EQ((*receipt)["textToStartMs"], Json(9));
    EXPECT_FALSE(receipt->contains("unknowns"));
    EXPECT_FALSE(history.take_receipt(report(1)));
    EXPECT_FALSE(history.take_receipt(report(2))) << "nobody wants one";
    EXPECT_FALSE(history.take_receipt(report(3)));
}

TEST(LiveAnswerHistory, ReadsRequestIds) {
    // The first number may have twenty digits; the bad list has one with twenty-one.
    for (const char* good : {"lq-1-2", "lq-12345678901234567890-1"}) EXPECT_TRUE(is_live_question_request_id(good));
    for (const char* bad : {"", "lq-1", "lq-1-", "LQ-1-2", "lq-1-2-3", "lq-1-x", "lq-123456789012345678901-1"})
        EXPECT_FALSE(is_live_question_request_id(bad)) << bad;
}

TEST(QuestionFollowUp, HoldsForAMinute) {
    QuestionFollowUp memory;
    memory.remember("7", 1000, parsed(R"({"family": "team_plan", "destination": "dragon", "voiceLine": "Go."})"));
    // The spoken line isn't kept. What was remembered at 1000 is still there 59,999 later and gone
    // after 60,000.
    EXPECT_EQ(memory.previous("7", 60'999), parsed(R"({"family": "team_plan", "destination": "dragon"})"));
    EXPECT_TRUE(memory.previous("7", 61'000).is_null());
    EXPECT_TRUE(memory.previous("7", 999).is_null());
    EXPECT_TRUE(memory.previous("8", 1001).is_null());
}

// What the League client and the game tell of both teams
struct Teams : testing::Test {
    static Json client(int own, int enemy) {
        Json lists = Json::object({{"myTeam", Json::array()}, {"enemyTeam", Json::array()}});
        for (int i = 0; i < own; ++i)
            lists.member("myTeam").push(Json::object({{"championName", fmt::format("C{}", i)}}));
        for (int i = 0; i < enemy; ++i) lists.member("enemyTeam").push(Json::object({{"championId", 10 + i}}));
        return lists;
    }
    // P0 is the active player and comes first on ORDER, if there are own players at all. The
    // blanks around the champions' names check that they are trimmed.
    static LiveMatch game(int own, int enemy, const char* mode = "CLASSIC") {
        Json players = Json::array();
        for (int i = 0; i < own + enemy; ++i)
            players.push(Json::object({{"riotId", fmt::format("P{}#1", i)},
                                       {"championName", fmt::format(" G{} ", i)},
                                       {"team", i < own ? "ORDER" : "CHAOS"}}));
        return live_match(Json::object({{"activePlayer", parsed(R"({"riotId": "P0#1"})")},
                                        {"gameData", Json::object({{"mapNumber", 11}, {"gameMode", mode}})},
                                        {"allPlayers", std::move(players)}}));
    }
};

TEST_F(Teams, AreTheClientsWhereItKnowsAll) {
    EXPECT_THAT(question_teams(client(5, 5), {}, true)->enemy, ElementsAre("10", "11", "12", "13", "14"));
    // The client lacks one enemy here, so both teams come from the game: G0, although the client
    // knew C0.
    const auto teams = question_teams(client(5, 4), game(5, 5), false);
    EXPECT_THAT(teams->own, ElementsAre("G0", "G1", "G2", "G3", "G4")) << "never mixed";
    EXPECT_FALSE(teams->is_practice);
}

TEST_F(Teams, MayBeSmallInPractice) {
    const auto teams = question_teams({}, game(5, 3, "PRACTICETOOL"), false);
    ASSERT_TRUE(teams);
    EXPECT_THAT(teams->enemy, SizeIs(3));
    EXPECT_TRUE(teams->is_practice);
    EXPECT_FALSE(question_teams({}, game(5, 3, "PRACTICETOOL"), true)) << "Mayhem";
    // Neither source has anybody of his own team here.
    EXPECT_FALSE(question_teams(client(0, 3), game(0, 0, "PRACTICETOOL"), false)) << "without the player";
    EXPECT_FALSE(question_teams({}, {}, false));
}

}
}
