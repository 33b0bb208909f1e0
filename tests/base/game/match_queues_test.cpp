/*
 * Puts records with few or contradictory members to the queue rules: whether a match is a standard
 * one, whether it has lanes and whether its timeline is still to be analysed. The answers show
 * which member wins when several are present.
 */
#include "base/game/match_queues.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(MatchQueues, KnowTheUsualMatches) {
    struct Case {
        const char* record;
        bool standard;
    };
    // The queue id outweighs mode and name: 420 is standard even with ARAM beside it. A queueId of
    // null hides queue_id, and the mode then decides. Without an id, extra spaces in a name do no
    // harm, but bots or ARAM in it rule the match out.
    const Case cases[] = {
        {R"({"queueId":420,"gameMode":"ARAM"})", true},
        {R"({"queueId":"450","queueName":"Ranked"})", false},
        {R"({"queue_id":440})", true},
        {R"({"queueId":null,"queue_id":440,"gameMode":"ARAM"})", false},
        {R"({"gameMode":"CLASSIC","queueType":"matched_game"})", true},
        {R"({"gameMode":"CLASSIC","gameType":"MATCHED_GAME","queueName":"Co-op vs. Bot"})", false},
        {R"({"queueName":" Ranked   Solo "})", true},
        {R"({"queueLabel":"召唤师峡谷 匹配"})", true},
        {R"({"queueLabel":"匹配 大乱斗"})", false},
        {R"({"gameMode":"CLASSIC"})", false},
        {"{}", false},
    };
    for (const Case& c : cases) EXPECT_EQ(is_standard_rift_game(parsed(c.record)), c.standard) << c.record;
    const Json mayhem = parsed(R"({"queueId":2400})");
    EXPECT_FALSE(is_standard_or_listed_queue(mayhem, {}));
    EXPECT_TRUE(is_standard_or_listed_queue(mayhem, mayhem_queues));
}

TEST(MatchQueues, KnowWhereThereAreLanes) {
    // A record that tells nothing is taken to have lanes; the map, queue or mode has to speak
    // against it.
    const std::pair<const char*, bool> cases[] = {
        {R"({"mapId":11,"queueId":420})", true},  {R"({"mapId":11,"gameMode":"URF"})", true},
        {R"({"mapId":12,"queueId":450})", false}, {R"({"queueId":450})", false},
        {R"({"gameMode":"aram"})", false},        {R"({"queueId":1700,"gameMode":"CHERRY"})", false},
        {R"({"queueId":3270})", false},           {"{}", true},
    };
    for (const auto& [record, expected] : cases) EXPECT_EQ(has_lanes(parsed(record)), expected) << record;
}

TEST(MatchQueues, KnowWhichMatchesStillNeedTheirTimeline) {
    struct Case {
        const char *name, *record;
        bool sample, needs_analysis;
    };
    // A match counts from 300 on. An unreadable gameDuration passes as unknown, and the duration
    // of 10 beside it is not used. The version decides whether an analysis is current: v2 is, even
    // with no combat breakdown available, while v1 has to be done again.
    const Case cases[] = {
        {"a remake", R"({"queueId":420,"gameDuration":299})", false, false},
        {"a match", R"({"queueId":420,"gameDuration":300})", true, true},
        {"of unknown length", R"({"queueId":420,"gameDuration":"?","duration":10})", true, true},
        {"analysed", R"({"queueId":420,"combatBreakdown":{"available":false},
            "gpiTimelineDerived":{"available":true,"analysisVersion":"gpi_timeline_analysis_v2"}})",
         true, false},
        {"long ago", R"({"queueId":420,"combatBreakdown":{"available":true},
            "gpi_timeline_derived":{"available":true,"analysis_version":"gpi_timeline_analysis_v1"}})",
         true, true},
        {"another queue", R"({"queueId":450})", false, false},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(is_gpi_sample(parsed(c.record)), c.sample) << c.name;
        EXPECT_EQ(needs_timeline_analysis(parsed(c.record)), c.needs_analysis) << c.name;
    }
}

}
}
