/*
 * Checks how match histories of different shapes become a uniform list of one player's games, and
 * how that list is added up. The first tests go from raw documents to summaries: finding the
 * player, reading the outcome and keeping to the limit. The last one feeds finished summaries
 * straight into the totals, so the arithmetic is checked apart from the reading.
 */
#include "services/lcu/inspector/recent_games.hpp"
#include <gmock/gmock.h>
#include "base/core/text.hpp"
#include "support/parsed.hpp"
#include "support/scored_match.hpp"

namespace tarnivel::lcu {
namespace {

TEST(RecentGames, AreReadFromEveryShapeOfHistory) {
    // The player is found through the identities: the first has no participantId, the second leads
    // by "2" to participant 2. Case is ignored in puuids, so A-1 answers to a-1. Missing assists
    // stay null and don't become 0.
    const char* game = R"({"gameId":"7","queueId":420,"gameMode":" CLASSIC ","gameCreationDate":"d","gameDuration":1800,
        "participants":[{"participantId":1,"puuid":"x"},
                        {"participantId":2,"championId":103,"stats":{"win":"Victory ","kills":5,"deaths":"1"},
                         "timeline":{"lane":"middle"}}],
        "participantIdentities":[{"player":{"puuid":"A-1"}},{"participantId":"2","player":{"puuid":"A-1"}}]})";
    const Json expected =
        parsed(R"({"gameId":7,"queueId":420,"gameMode":"CLASSIC","createdAt":"d","durationSeconds":1800,
        "championId":103,"position":"MIDDLE","win":true,"kills":5,"deaths":1,"assists":null,"matchImpact":null})");
    // Writing a string value out as JSON quotes and escapes it, which gives the shape where "json"
    // holds a whole document as text. In the last shape that text is cut off, and the "game"
    // beside it is used.
    const Json as_text = Json(std::string(game));
    const std::string histories[] = {
        fmt::format(R"({{"games":{{"games":[{}]}}}})", game),
        fmt::format(R"({{"games":[{{"json":{}}}]}})", game),
        fmt::format(R"({{"games":[{{"json":{}}}]}})", as_text.to_text()),
        fmt::format(R"({{"matches":[{{"json":"cut {{","game":{}}}]}})", game),
    };
    for (const std::string& history : histories)
        EXPECT_EQ(summarize_recent_games(parsed(history), "a-1", 10), Json::array({expected})) << history;
    EXPECT_EQ(summarize_recent_games(parsed(histories[0]), "b-2", 10), Json::array());
    EXPECT_EQ(summarize_recent_games(Json(), "a-1", 10), Json::array());
}

TEST(RecentGames, TellHowMuchThePlayerDid) {
    Json game = scored_match();
    // Puts the player into a match that is complete enough to be scored. The sparse games of the
    // other tests give a null matchImpact.
    game.member("participants").item(2).set("puuid", "a-1");
    const Json recent = summarize_recent_games(Json::object({{"games", Json::array({game})}}), "a-1", 10);
    EXPECT_EQ(recent[0]["matchImpact"], parsed(R"({"badge":null,"confidence":0.85,"honorConfidence":1.0,"score":60.8,
        "scoreVersion":"tarnivel_match_impact_v1","teamRank":1})"));
}

TEST(RecentGames, CountGamesOfThePlayerAlone) {
    Json games = Json::array();
    // Each fourth game belongs to somebody else. Without 4, 8 and 12 the first ten are 1, 2, 3, 5,
    // 6, 7, 9, 10, 11 and 13, so the limit counts games kept and not games read.
    for (int i = 1; i <= 25; ++i)
        games.push(Json::object(
            {{"gameId", i}, {"participants", Json::array({Json::object({{"puuid", i % 4 == 0 ? "b-2" : "a-1"}})})}}));
    const Json recent = summarize_recent_games(Json::object({{"games", games}}), "a-1", 10);
    ASSERT_EQ(recent.size(), 10u);
    EXPECT_EQ(recent[9]["gameId"], 13);
}

TEST(RecentGames, ReadOutcomesInManyForms) {
    // Whole numbers other than 0 are wins, even -1. A fraction such as 1.0 is unknown, and so is
    // 18446744073709551615, which doesn't fit into a signed 64-bit number.
    const std::pair<const char*, Outcome> cases[] = {
        {"true", Outcome::win},       {"false", Outcome::loss},     {"-1", Outcome::win},
        {"0", Outcome::loss},         {"1.0", Outcome::unknown},    {"18446744073709551615", Outcome::unknown},
        {R"(" WIN ")", Outcome::win}, {R"("Fail")", Outcome::loss}, {R"("remake")", Outcome::unknown},
        {"null", Outcome::unknown},
    };
    for (const auto& [win, outcome] : cases) {
        // The outcome may stand on the participant itself or under its stats, and both places must
        // read alike.
        EXPECT_EQ(participant_outcome(parsed(fmt::format(R"({{"win":{}}})", win))), outcome) << win;
        EXPECT_EQ(participant_outcome(parsed(fmt::format(R"({{"stats":{{"win":{}}}}})", win))), outcome) << win;
    }
}

// "top 103 W 5/1/3"
Json games(std::initializer_list<std::string_view> described) {
    Json list = Json::array();
    for (std::string_view game : described) {
        // A leading space gives an empty first part, which is how a game without a position is
        // written.
        const auto parts = split(game, ' ');
        const auto figures = split(parts[3], '/');
        // "?" becomes a null outcome, and "-" is no number and gives a null figure. The champion
        // is dereferenced and so must be a number.
        list.push(Json::object({{"position", parts[0]},
                                {"championId", *parse_i64(parts[1])},
                                {"win", parts[2] == "?" ? Json() : Json(parts[2] == "W")},
                                {"kills", parse_i64(figures[0])},
                                {"deaths", parse_i64(figures[1])},
                                {"assists", parse_i64(figures[2])}}));
    }
    return list;
}

TEST(RecentGames, AddUp) {
    // The unknown outcome is left out of the win rate, 2 / 3 = 66.67, but its game counts in the
    // averages, 7 / 4 = 1.75 kills. The kda is (7 + 5) / 1 = 12. Champion 0 and the positions
    // UNKNOWN and blank don't get rows of their own.
    const Json sum =
        aggregate_recent_games(games({"TOP 103 W 5/1/3", "UNKNOWN 0 W 1/0/0", " 103 L 1/0/2", "JUNGLE 7 ? -/-/-"}));
    EXPECT_EQ(sum, parsed(R"({"sampleSize":4,"wins":2,"losses":1,"winRate":66.67,"kills":7,"deaths":1,"assists":5,
        "averageKills":1.75,"averageDeaths":0.25,"averageAssists":1.25,"kda":12.0,"streak":{"type":"win","count":2},
        "champions":[{"championId":7,"games":1,"wins":0},{"championId":103,"games":2,"wins":1}],
        "positions":[{"position":"JUNGLE","games":1,"wins":0},{"position":"TOP","games":1,"wins":1}]})"))
        << sum.to_pretty_text();

    // With no games the divisions have nothing to divide by, and the figures must be 0.
    const Json nothing = aggregate_recent_games(Json::array());
    for (const char* figure : {"winRate", "averageKills", "kda"}) EXPECT_EQ(nothing[figure], 0.0) << figure;
    EXPECT_EQ(nothing["streak"]["type"], "none");

    // The streak runs from the front of the list and ends at the first game of another or unknown
    // outcome. An unknown game in front means no streak, and in the second list the loss after the
    // "?" no longer counts.
    const std::pair<Json, const char*> streaks[] = {
        {games({"TOP 1 ? 0/0/0", "TOP 1 W 0/0/0"}), R"({"count":0,"type":"none"})"},
        {games({"TOP 1 L 0/0/0", "TOP 1 L 0/0/0", "TOP 1 ? 0/0/0", "TOP 1 L 0/0/0"}), R"({"count":2,"type":"loss"})"},
    };
    for (const auto& [list, streak] : streaks) EXPECT_EQ(aggregate_recent_games(list)["streak"].to_text(), streak);
}

}
}
