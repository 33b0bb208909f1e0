/*
 * Adds up one player's match profiles into totals for his position, and checks the steps before
 * that: which matches qualify, which participant is the player, and which row is his. Doubtful
 * input adds nothing, so a summary may rest on fewer matches than were offered.
 */
#include "base/game/ganks/gank_summary.hpp"
#include <gtest/gtest.h>
#include "support/ganked_match.hpp"
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(GankSummary, CountsOnlyProfilesThatTellOfThePlayer) {
    struct Case {
        const char* rows;
        const char* group;
        const char* expected;
        // Most cases use the accepted schema and leave this out; only the one with another version
        // names its own.
        const char* schema = "gank_profile_v1";
    };
    // The second closing brace ends the row that the templates below open, so this piece is not
    // valid JSON alone.
    const char *caught = R"("gankedDeathsByLane":{"top":2,"mid":0,"bot":1}})", *none = R"({"deaths":0,"matches":0})";
    const std::string top = fmt::format(R"([{{"participantId":1,"position":"TOP",{}])", caught);
    const std::string text_id = fmt::format(R"([{{"participantId":"1","position":"TOP",{}])", caught);
    const std::string twice = fmt::format(R"([{{"participantId":1}},{{"participantId":1,"position":"TOP",{}])", caught);
    const std::string support = fmt::format(R"([{{"participantId":1,"position":"UTILITY",{}])", caught);
    // Deaths are summed over all lanes, 2 + 0 + 1 = 3, not only the player's own. Two rows with
    // his id, an id as text, a count of 1001 or a longer schema name each leave the totals at
    // zero. For a jungler earlyMatches counts matches, so three early ganks in one match make 1.
    const Case cases[] = {
        {top.c_str(), "top", R"({"deaths":3,"matches":1})"},
        {support.c_str(), "support", R"({"deaths":3,"matches":1})"},
        {top.c_str(), "top", none, "gank_profile_v1.1"},
        {text_id.c_str(), "top", none},
        {twice.c_str(), "top", none},
        {R"([{"participantId":1,"position":"TOP","gankedDeathsByLane":{"top":1001,"mid":0,"bot":0}}])", "top", none},
        {R"([{"participantId":1,"position":"JUNGLE","ganksSucceededByLane":{"top":1,"mid":0,"bot":2},
              "earlyGanksSucceeded":3,"counterGanksSucceeded":4}])",
         "jungle", R"({"bot":2,"counters":4,"earlyMatches":1,"matches":1,"mid":0,"top":1})"},
    };
    for (const Case& c : cases) {
        GankGrowthTotals totals;
        totals.add(1, Json::object({{"schemaVersion", c.schema}, {"participantRows", parsed(c.rows)}}));
        EXPECT_EQ(totals.summary()[c.group].to_text(), c.expected) << c.rows;
    }
}

TEST(GankSummary, ARowIsTheParticipantsByItsWholeNumber) {
    // Even 7.0 and the text "7" are refused, so the id must be stored as an integer.
    const std::pair<const char*, bool> cases[] = {{R"({"participantId":7})", true},
                                                  {R"({"participantId":7.0})", false},
                                                  {R"({"participantId":"7"})", false},
                                                  {"{}", false},
                                                  {"[7]", false}};
    for (const auto& [row, expected] : cases) EXPECT_EQ(matches_participant_id(parsed(row), 7), expected) << row;
}

TEST(GankSummary, MatchesOnSummonersRiftCountForWhoPlayedInThem) {
    // The map decides where it is given, so map 12 is refused whatever the queue. A map of 0
    // counts as not given, and queue 490 then decides.
    const std::pair<const char*, bool> cases[] = {{R"({"mapId":11})", true},
                                                  {R"({"mapId":12,"queueId":420})", false},
                                                  {R"({"queueId":450})", false},
                                                  {R"({"data":{"info":{"mapId":0,"queueId":490}}})", true}};
    for (const auto& [detail, expected] : cases) EXPECT_EQ(gank_match_qualifies(parsed(detail)), expected) << detail;

    const Json match = test::ganked_match();
    EXPECT_EQ(find_account_participant_id(match, "p-3"), 3);
    EXPECT_EQ(find_account_participant_id(match, "p-11"), std::nullopt);
    Json twice = match;
    // Participant 4 now claims the same account as participant 3. With two claims neither is
    // chosen.
    twice.set("participantIdentities", parsed(R"([{"participantId":4,"player":{"puuid":"p-3"}}])"));
    EXPECT_EQ(find_account_participant_id(twice, "p-3"), std::nullopt);
}

}
}
