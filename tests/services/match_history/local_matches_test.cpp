#include "services/match_history/local_matches.hpp"
#include <gmock/gmock.h>
#include <stdexcept>
#include "services/bridge/bridge_inner.hpp"
#include "services/lcu/client_http.hpp"
#include "services/settings/account_identity.hpp"
#include "support/client_link/scripted_player.hpp"
#include "support/client_matches.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_history {
namespace {

const char* const history = "/lol-match-history/v1/products/lol/current-summoner/matches";

struct Player : test::ScriptedPlayer {
    Player() { use_token({}); }
    ~Player() { tasks.stop_all(); }

    void client_has(std::int64_t game_id) {
        const Json match = test::client_match(game_id);
        http.answer(address(history), test::client_history({match}));
        http.answer(address(lcu::resource::game_detail(game_id)), match);
    }
    // "status rows", or the error
    std::string page() {
        const auto list = matches.page(scope, {});
        if (!list) return list.error().text();
        return fmt::format("{} {}", *(*list)["syncStatus"].as_text(), (*list)["matches"].size());
    }
    Json next_update() { return next("tarn:local-matches-updated"); }

    LocalMatches matches{link};
};

TEST(LocalMatches, AreShownAtOnceAndRenewedOnceAMinute) {
    Player player;
    player.client_has(3);
    EXPECT_EQ(player.page(), "light-page-background-refreshing 1");
    const Json update = player.next_update();
    EXPECT_EQ(update["source"], "lcu");
    EXPECT_EQ(update["candidateCount"], 1);
    EXPECT_EQ(update["gpiSampleCount"], 1);
    // The match has no timeline, so the list stays due; that must not start the next refresh at once.
    EXPECT_EQ(player.page(), "cache 1");
    player.clock.advance(59s);
    EXPECT_EQ(player.page(), "cache 1");
    player.clock.advance(1s);
    player.http.hold(player.address(history));
    EXPECT_EQ(player.page(), "background-refreshing 1");
    EXPECT_EQ(player.page(), "background-refreshing 1") << "the same one";
    player.client_has(3);
    player.next_update();
}

TEST(LocalMatches, PagesThatOpenTogetherShareTheFirstLook) {
    Player player;
    player.client_has(3);
    const std::string detail = player.address(lcu::resource::game_detail(3));
    player.http.hold(detail);
    std::vector<std::string> told(2);
    std::vector<Task> pages;
    for (std::string& each : told)
        pages.push_back(player.tasks.start("page", [&](const Scope&) { each = player.page(); }));
    ASSERT_TRUE(player.http.wait_for(detail));
    ASSERT_TRUE(player.clock.wait_for_sleepers(2));
    player.http.answer(detail, test::client_match(3));
    for (const Task& page : pages) page.join();
    EXPECT_THAT(told, testing::Each("light-page-background-refreshing 1"));
    player.next_update();
    EXPECT_EQ(player.http.times_seen(detail), 1);
}

TEST(LocalMatches, ARefreshThatFailsSaysSo) {
    Player player;
    EXPECT_EQ(player.page(), "background-refreshing 0");
    EXPECT_EQ(player.next_update()["warning"], "live_history_empty");
    EXPECT_GE(player.http.times_seen(player.address(history)), 5) << "it tries again and again";
    EXPECT_EQ(player.page(), "cache-miss 0");
}

TEST(LocalMatches, TheMatchJustPlayedIsAwaitedOnce) {
    Player player;
    player.client_has(3);
    player.bridge.inner.lock()->finished_game_id = 4;
    player.page();
    EXPECT_EQ(player.next_update()["updated"], true);
    const auto reads = [&] { return player.http.times_seen(player.address(history)); };
    const int awaited = reads();
    EXPECT_GE(awaited, 5);

    player.clock.advance(60s);
    player.page();
    player.next_update();
    EXPECT_LT(reads() - awaited, 5) << "some matches are never listed";
}

TEST(LocalMatches, AMatchIsNotDisturbed) {
    Player player;
    player.client_has(3);
    bridge::set_gameflow_phase(player.bridge, "InProgress", "http");
    EXPECT_EQ(player.page(), "cache 0");
    EXPECT_EQ(player.http.times_seen(player.address(history)), 0);
}

TEST(LocalMatches, OnlyTimelinesAreFetchedForAFreshList) {
    Player player;
    player.client_has(3);
    const std::int64_t synced = player.clock.unix_ms() - 30'000;
    ASSERT_TRUE(persist_local_history({.puuid = "p-1",
                                       .source = "sgp",
                                       .last_sync_time = synced,
                                       .matches = {parsed(R"({"gameId":3,"queueId":420})")}}));
    player.answer("/lol-match-history/v1/game-timelines/3", R"({"frames":[{"timestamp":0},{"timestamp":60000}]})");
    EXPECT_EQ(player.page(), "background-refreshing 1");
    EXPECT_EQ(player.next_update()["source"], "cache-timeline");
    EXPECT_EQ(player.http.times_seen(player.address(history)), 0);
    EXPECT_EQ(load_stored_history("p-1")->last_sync_time, synced);
    EXPECT_FALSE(history_needs_timeline_enrichment(load_stored_history("p-1").value()));
}

TEST(LocalMatches, AreNotShownToWhoComesWithAnotherClient) {
    Player player;
    ASSERT_TRUE(persist_local_history({.puuid = "p-1", .source = "lcu", .matches = {parsed(R"({"gameId":3})")}}));
    lcu::set_current_summoner(player.bridge, {});
    const std::string summoner = player.address(lcu::resource::current_summoner);
    player.http.hold(summoner);
    std::string told;
    const Task page = player.tasks.start("page", [&](const Scope&) { told = player.page(); });
    ASSERT_TRUE(player.http.wait_for(summoner));
    bridge::LcuConnection next = player.connection;
    next.pid = 8;
    bridge::set_current_lcu_connection(player.bridge, next);
    player.http.answer(summoner, Json::object({{"puuid", "p-1"}}));
    page.join();
    EXPECT_EQ(told, "local_matches_account_changed");
}

TEST(LocalMatches, WithoutAClientAreThoseOfTheSignedInPerson) {
    Player player;
    player.without_client();
    EXPECT_EQ(player.page(), "offline-no-account 0");
}

// --- The gate ---

using Gate = HistoryReadGate<int, int>;

struct Crowd : testing::Test {
    // What a page gets: the value, or the error
    Task ask(int key, std::string& told) {
        return tasks.start("page", [&, key](const Scope& scope) {
            const auto value = gate.read(scope, key, [&] {
                ++reads;
                const auto permit = store.acquire(scope);
                return key;
            });
            told = value ? std::to_string(**value) : value.error().text();
        });
    }

    ManualClock clock;
    Gate gate;
    std::atomic<int> reads = 0;
    Semaphore store{1};
    std::optional<Semaphore::Permit> held = store.try_acquire();
    TaskPool tasks{clock};
};

TEST_F(Crowd, EqualRequestsShareOneRead) {
    std::vector<std::string> told(20);
    std::vector<Task> pages;
    for (std::string& each : told) pages.push_back(ask(7, each));
    ASSERT_TRUE(clock.wait_for_sleepers(20));
    held.reset();
    for (const Task& page : pages) page.join();
    EXPECT_THAT(told, testing::Each("7"));
    EXPECT_EQ(reads, 1);
    ask(7, told[0]).join();
    EXPECT_EQ(reads, 2) << "nothing is kept";
}

TEST_F(Crowd, TheNinthDifferentRequestIsRefused) {
    std::vector<std::string> told(10);
    std::vector<Task> pages;
    for (int key = 0; key < 8; ++key) pages.push_back(ask(key, told[static_cast<std::size_t>(key)]));
    ASSERT_TRUE(clock.wait_for_sleepers(8));
    EXPECT_EQ(reads, 2) << "two at once";
    ask(8, told[8]).join();
    EXPECT_EQ(told[8], "local_matches_cache_busy");
    pages.push_back(ask(7, told[9]));
    ASSERT_TRUE(clock.wait_for_sleepers(9)) << "it joins";
    held.reset();
    for (const Task& page : pages) page.join();
    EXPECT_EQ(told[9], "7");
}

TEST_F(Crowd, AReadThatBreaksEndsForAll) {
    const test::CapturedFailures failures;
    const auto broken = gate.read(Scope(), 1, []() -> int { throw std::runtime_error("broken"); });
    EXPECT_EQ(broken.error().text(), "local_matches_cache_task_failed");
    EXPECT_EQ(failures.all().size(), 1U);
    held.reset();
    std::string told;
    ask(1, told).join();
    EXPECT_EQ(told, "1");
}

}
}
