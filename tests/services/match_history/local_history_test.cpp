#include "services/match_history/local_history.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "services/match_store/match_index.hpp"
#include "support/captured.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_history {
namespace {

Json match(std::int64_t id, std::string_view more = "{}") {
    return changed(Json::object({{"gameId", id}, {"gameCreation", id}, {"queueId", 420}}), more);
}

LocalMatchHistory history_of(std::int64_t count) {
    LocalMatchHistory history{.puuid = "p-1", .source = "lcu", .last_sync_time = 5, .scanned_matches = count};
    for (std::int64_t id = count; id >= 1; --id) history.matches.push_back(match(id));
    return history;
}

constexpr std::string_view analysed =
    R"({"combatBreakdown":{"available":true},"gpiTimelineDerived":{"available":true,
        "analysisVersion":"gpi_timeline_analysis_v2"}})";

struct LocalHistory : testing::Test {
    const test::MatchDataFolder data;
    const test::CapturedLog log;
    const fs::path file = data.path() / "match_history.json";
};

TEST_F(LocalHistory, IsCutIntoPages) {
    const LocalMatchHistory history = history_of(45);
    struct Case {
        HistoryPage page;
        std::vector<std::int64_t> first_and_last;
        int pages;
    };
    const Case cases[] = {
        {{1, 20}, {45, 26}, 3}, {{3, 20}, {5, 1}, 3}, {{4, 20}, {}, 3}, {{~0ull, 100}, {}, 1}, {{1, 45}, {45, 1}, 1}};
    for (const Case& c : cases) {
        const Json page = build_local_matches_page(history, c.page);
        std::vector<std::int64_t> ends;
        if (!page["matches"].empty())
            ends = {*page["matches"][0]["gameId"].as_i64(),
                    *page["matches"][page["matches"].size() - 1]["gameId"].as_i64()};
        EXPECT_EQ(ends, c.first_and_last) << c.page.number;
        EXPECT_EQ(page["total"], 45);
        EXPECT_EQ(page["totalPages"], c.pages);
    }
    EXPECT_EQ(build_local_matches_page({}, {})["totalPages"], 0);
}

TEST_F(LocalHistory, ComesBackWithItsPartners) {
    LocalMatchHistory history = history_of(2);
    history.duo_partners = parsed(R"([{"id":"friend"}])");
    history.matches.push_back(parsed(R"({"queueId":420})"));
    const std::uint64_t before = history_revision();
    ASSERT_TRUE(persist_local_history(history));
    EXPECT_GT(history_revision(), before);
    const LocalMatchHistory stored = load_stored_history(" p-1 ").value();
    EXPECT_EQ(stored.duo_partners, history.duo_partners);
    EXPECT_EQ(stored.last_sync_time, 5);
    EXPECT_EQ(stored.matches.size(), 2U) << "without the one that has no id";
    EXPECT_FALSE(load_stored_history("p-2"));
    EXPECT_FALSE(load_stored_history(""));
}

TEST_F(LocalHistory, ShowsTheUsualMatchesAndThoseOfMayhem) {
    LocalMatchHistory history = history_of(2);
    const Json::Items others = {match(9, R"({"queueId":450,"gameMode":"ARAM"})"),
                                match(8, R"({"queueId":0,"gameMode":"CLASSIC","gameType":"CUSTOM_GAME"})"),
                                match(7, R"({"queueId":2400})"), match(6, R"({"queueId":3270})")};
    history.matches.insert(history.matches.begin(), others.begin(), others.end());
    ASSERT_TRUE(persist_local_history(history));
    for (int reading = 1; reading <= 2; ++reading) {
        const Json page = read_cached_local_matches("p-1", {3, 1}, HistoryRows::as_stored, 0).value().page;
        EXPECT_EQ(page["matches"][0]["gameId"], 2) << "the first two are those of Mayhem";
        EXPECT_EQ(page["total"], 4);
    }
    EXPECT_EQ(load_stored_history("p-1").value().matches.size(), 6U) << "none is lost";
}

TEST_F(LocalHistory, IsKeptInAFileWhereTheDatabaseFails) {
    fs::create_directories(data.path() / "match_data_hub_v1.sqlite3");  // no place for a database
    ASSERT_TRUE(persist_local_history(history_of(2)));
    EXPECT_EQ(log.count("using legacy JSON fallback"), 1);
    EXPECT_EQ(load_stored_history("p-1").value().matches.size(), 2U);
    EXPECT_FALSE(read_cached_local_matches("p-2", {}, HistoryRows::as_stored, 0)) << "it is another account's";
}

TEST_F(LocalHistory, OfAnEarlierReleaseIsTakenOver) {
    const fs::path earlier = data.path().parent_path() / "Electron" / "match_history.json";
    ASSERT_TRUE(
        replace_json(earlier, parsed(R"({"puuid":"p-1","lastSyncTime":3,"matches":[{"gameId":1,"queueId":420}]})")));
    EXPECT_FALSE(read_cached_local_matches("p-2", {}, HistoryRows::as_stored, 0));
    const Json page = read_cached_local_matches("p-1", {}, HistoryRows::as_stored, 0).value().page;
    EXPECT_EQ(page["source"], "legacy-electron-store");
    EXPECT_EQ(page["scannedMatches"], 1);
    fs::remove(earlier);
    EXPECT_EQ(load_stored_history("p-1").value().last_sync_time, 3);
}

TEST_F(LocalHistory, OfNobodyIsNotTakenForThatOfAPlayerWhoIsntKnownYet) {
    const fs::path earlier = data.path().parent_path() / "Electron" / "match_history.json";
    ASSERT_TRUE(replace_json(earlier, parsed(R"({"matches":[{"gameId":1}]})")));
    EXPECT_FALSE(read_cached_local_matches(" ", {}, HistoryRows::as_stored, 0));
}

TEST_F(LocalHistory, WithoutAClientShowsTheLastAccount) {
    const Json nobody = read_offline_local_matches({}, {});
    EXPECT_EQ(nobody["syncStatus"], "offline-no-account");
    EXPECT_FALSE(nobody.contains("offlineAccount"));

    const match_store::LastConnectedAccount account{"p-1", parsed(R"({"gameName":"Tester"})")};
    Json page = read_offline_local_matches(account, {});
    EXPECT_EQ(page["source"], "cache-miss");
    EXPECT_EQ(page["puuid"], "p-1");
    EXPECT_EQ(page["offlineAccount"], account.profile);
    EXPECT_FALSE(fs::exists(data.path())) << "looking creates no database";

    ASSERT_TRUE(persist_local_history(history_of(2)));
    page = read_offline_local_matches(account, {});
    EXPECT_EQ(page["syncStatus"], "offline-cache");
    EXPECT_EQ(page["total"], 2);
}

TEST_F(LocalHistory, IsDueWhenItIsOldOrLacksATimeline) {
    const auto due = [&](LocalMatchHistory history, std::uint64_t now) {
        EXPECT_TRUE(persist_local_history(history));
        return local_history_refresh_due(load_stored_history("p-1").value(), now);
    };
    LocalMatchHistory history = history_of(0);
    history.last_sync_time = 1000;
    history.matches = {match(9, R"({"queueId":2400})"), match(8, R"({"gameDuration":200})"), match(7, analysed)};
    EXPECT_FALSE(due(history, 60'999));
    EXPECT_TRUE(due(history, 61'000));
    EXPECT_FALSE(due(history, 500)) << "the clock went back";

    history.matches = {match(6)};
    EXPECT_TRUE(due(history, 1000));
    {
        const test::Variable none("TARNIVEL_GPI_BACKGROUND_TIMELINE_ENRICH_LIMIT", "1");
        EXPECT_FALSE(due(history, 1000)) << "only the newest counts";
    }
    ASSERT_TRUE(add_to_stored_matches("p-1", std::vector{changed(parsed(R"({"gameId":6})"), analysed)}));
    EXPECT_FALSE(local_history_refresh_due(load_stored_history("p-1").value(), 1000));
}

TEST_F(LocalHistory, AsksForSoManyTimelinesAsIsAllowed) {
    struct Case {
        std::optional<std::string> value, older;
        std::size_t limit;
    };
    const Case cases[] = {{{}, {}, 20}, {"500", {}, 200}, {"x", "7", 20}, {" +0 ", {}, 0}, {{}, "7", 7}};
    for (const auto& [value, older, limit] : cases) {
        const test::Variable first("TARNIVEL_GPI_BACKGROUND_TIMELINE_ENRICH_LIMIT", value);
        const test::Variable second("DOVRANE_GPI_BACKGROUND_TIMELINE_ENRICH_LIMIT", older);
        EXPECT_EQ(timeline_enrich_limit(), limit) << value.value_or("-");
    }
}

TEST_F(LocalHistory, KnowsAMatchOfAnybody) {
    ASSERT_TRUE(
        replace_file(file, R"({"puuid":"p-2","matches":[{"gameId":null,"game_id":123},{"gameId":"124","a":1}]})"));
    EXPECT_FALSE(find_stored_match_record(0));
    EXPECT_FALSE(find_stored_match_record(123)) << "an id that is there decides";
    EXPECT_EQ(find_stored_match_record(124).value()["a"], 1);
    ASSERT_TRUE(match_store::store_match_summary("riot:p-3", "lcu", parsed(R"({"gameId":124,"a":2})")));
    EXPECT_EQ(find_stored_match_record(124).value()["a"], 2);
}

}
}
