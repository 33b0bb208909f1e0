#include "services/lcu/inspector/season_history.hpp"
#include <gmock/gmock.h>
#include "base/core/codecs.hpp"

namespace tarnivel::lcu {
namespace {

const SeasonScanKey key{.region = "KR",
                        .puuid = "a-1",
                        .context = {.queueType = "RANKED_SOLO_5x5",
                                    .queueTag = "q_420",
                                    .queueId = 420,
                                    .seasonId = 9,
                                    .seasonStart = 1000,
                                    .seasonEnd = 2000}};

Json game(std::int64_t id, std::int64_t time,
          std::string_view result = R"("win":true,"kills":4,"deaths":0,"assists":6)") {
    return parse_json(fmt::format(R"({{"json":{{"gameId":{},"queueId":420,"gameCreation":{},
        "participants":[{{"puuid":"A-1","championId":103,{}}}]}}}})",
                                  id, time, result))
        .value();
}

TEST(SeasonHistory, CountsUntilTheSeasonsStart) {
    using Verdict = SeasonScanAccumulator::Verdict;
    Json other_queue = game(2, 1500);
    other_queue.member("json").set("queueId", 440);
    struct Case {
        const char* name;
        Json games;
        Verdict verdict;
        int counted;
    };
    const Case cases[] = {
        {"the fifth game is older",
         Json::array({game(1, 1900), game(2, 1800), game(3, 1800), game(4, 1000), game(5, 999), game(6, 900)}),
         Verdict::Complete, 4},
        {"all in the season", Json::array({game(1, 1900), game(2, 1800)}), Verdict::Continue, 2},
        {"a remake", Json::array({game(1, 1900, R"("gameEndedInEarlySurrender":true)"), game(2, 1800)}),
         Verdict::Continue, 1},
        {"another queue", Json::array({other_queue}), Verdict::Abort, 0},
        {"a repeated game", Json::array({game(1, 1900), game(1, 1800)}), Verdict::Abort, 1},
        {"a newer game after an older", Json::array({game(1, 1800), game(2, 1900)}), Verdict::Abort, 1},
        {"a game after the season", Json::array({game(1, 2000)}), Verdict::Abort, 0},
        {"unknown outcome", Json::array({game(1, 1900, R"("win":1.0)")}), Verdict::Abort, 0},
        {"not a game", Json::array({7}), Verdict::Abort, 0},
    };
    for (const Case& c : cases) {
        SeasonScanAccumulator season;
        EXPECT_EQ(season.accumulate_season_page(c.games, key), c.verdict) << c.name;
        const auto found = season.champions().find(103);
        EXPECT_EQ(found == season.champions().end() ? 0 : found->second.games, c.counted) << c.name;
    }
}

TEST(SeasonHistory, ExhaustedHistoryMustAgreeWithTheRankedRecord) {
    SeasonScanAccumulator season;
    EXPECT_TRUE(season.finishes_history(RankedRecord{0, 0}));
    season.accumulate_season_page(Json::array({game(1, 1900), game(2, 1800, R"("win":false)")}), key);
    EXPECT_TRUE(season.finishes_history(RankedRecord{1, 1}));
    EXPECT_FALSE(season.finishes_history(RankedRecord{2, 1}));
    EXPECT_FALSE(season.finishes_history({}));
}

TEST(SeasonHistory, Kda) {
    auto kda_of = [](std::string_view result) {
        SeasonScanAccumulator season;
        season.accumulate_season_page(Json::array({game(1, 1900, result)}), key);
        return season_kda(season.champions().at(103));
    };
    EXPECT_EQ(kda_of(R"("win":true,"kills":4,"deaths":0,"assists":6)"), 10.0);
    EXPECT_EQ(kda_of(R"("win":true,"kills":4,"deaths":4,"assists":6)"), 2.5);
    EXPECT_EQ(kda_of(R"("win":true,"kills":4,"deaths":4)"), std::nullopt);
    EXPECT_EQ(season_kda({}), std::nullopt);
}

TEST(SeasonHistory, PagesAreBoundedWhenUnpacked) {
    const std::string page = R"({"games":[]})";
    const std::string blanks(16 << 20, ' ');
    struct Case {
        const char* name;
        std::string body;
        bool gzipped;
        const char* error;
    };
    const Case cases[] = {
        {"plain", page, false, ""},
        {"packed", gzip(page), true, ""},
        {"just fits", gzip(page + blanks.substr(page.size())), true, ""},
        {"too large", gzip(page + blanks), true, "season history page exceeds decode limit"},
        {"not packed", page, true, "invalid compressed season history"},
    };
    for (const Case& c : cases) {
        const auto decoded = decode_season_history_page(c.body, c.gzipped);
        EXPECT_EQ(decoded ? "" : decoded.error().text(), c.error) << c.name;
    }
    EXPECT_FALSE(decode_season_history_page(gzip(page), false));
}

TEST(SeasonResultCache, RemembersFailuresForAMoment) {
    SeasonResultCache cache;
    SeasonScanKey other = key;
    other.region = "JP";
    cache.put(key, std::make_shared<SeasonChampions>(), 0);
    cache.put(other, nullptr, 0);
    EXPECT_TRUE(cache.get(other, 44'999));
    EXPECT_FALSE(cache.get(other, 45'000));
    EXPECT_TRUE(cache.get(key, 599'999));
    EXPECT_FALSE(cache.get(key, 600'000));

    for (int i = 0; i < 200; ++i) {
        other.puuid = std::to_string(i);
        cache.put(other, nullptr, 600'000);
    }
    EXPECT_EQ(cache.size(), 128u);
}

}
}
