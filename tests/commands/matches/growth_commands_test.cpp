/*
 * Checks a summary that is counted from stored matches while a background task reads them. An
 * answer tells what has been read so far and may start the next batch, so the tests ask, wait for
 * the task and ask again. The current account is set for the whole process and must match the one
 * the matches are stored under.
 */
#include "commands/matches/growth_commands.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/settings/account_identity.hpp"
#include "support/commands/command_test.hpp"
#include "support/ganked_match.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct GrowthCommands : test::CommandTest {
    test::MatchDataFolder data;

    GrowthCommands() {
        settings::set_current_account_puuid("p-1");
        add_growth_commands(registry, context);
    }
    // The tasks are stopped first, so none still runs when the account is cleared. Clearing it
    // keeps it from reaching the next test.
    ~GrowthCommands() override {
        tasks.stop_all();
        settings::set_current_account_puuid("");
    }

    void store(int game_id, const Json& match, const Json& timeline) {
        ASSERT_TRUE(match_store::store_canonical_match("riot:p-1", game_id, "sgp", match));
        ASSERT_TRUE(match_store::store_canonical_timeline("riot:p-1", game_id, "sgp", timeline));
    }
    // Gives the raw text, because a refusal is no JSON.
    std::string asked(bool backfill = true, bool reset = false) {
        return call("growth_gank_get_summary", fmt::format(R"({{"backfill":{},"resetFailures":{}}})", backfill, reset));
    }
    // The answer, and the one after all of it has been read
    Json ask() { return parsed(asked()); }
    // Waits until no task is left and expects exactly one event, so a batch tells the pages once
    // and not for each match.
    void wait_until_read() {
        while (!tasks.running().empty()) ASSERT_TRUE(Scope().sleep(1ms));
        EXPECT_EQ(take_events(), std::vector<std::string>{"growth-gank-updated null"});
    }
};

TEST_F(GrowthCommands, MatchesAreReadInTheBackgroundUntilAllAreCounted) {
    const Json timeline = test::ganked_timeline({{300'000, 7, 1, 1000, 8000}});
    for (int game = 1; game <= 60; ++game) store(game, test::ganked_match(game), timeline);
    // Without backfill nothing is read, although 60 matches are waiting.
    EXPECT_EQ(parsed(asked(false))["backfillPending"], false);
    // A batch reads at most 50. The first answer counts 0 and starts one, the second counts 50 and
    // starts the last 10, and the third counts 60 with nothing left to do.
    for (const auto& [counted, pending] : {std::pair(0, true), std::pair(50, true), std::pair(60, false)}) {
        const Json told = ask();
        EXPECT_EQ(told["top"], Json::object({{"matches", counted}, {"deaths", counted}}));
        EXPECT_EQ(told["backfillPending"], pending);
        if (pending) wait_until_read();
    }
    // A match that became known better is read again.
    Json longer = test::ganked_match(60);
    longer.set("gameDuration", 1501);
    store(60, longer, timeline);
    // The stored match has changed, so its old result no longer counts: 60 - 1 = 59 until it is
    // read again.
    EXPECT_EQ(ask()["top"]["matches"], 59);
    wait_until_read();
}

TEST_F(GrowthCommands, WhatCannotBeReadIsTriedAgainOnlyWhenThePlayerAsks) {
    Json without_jungler = test::ganked_match(1);
    without_jungler.member("participants").item(1).set("teamPosition", "");
    store(1, without_jungler, test::ganked_timeline({}));
    EXPECT_EQ(ask()["backfillPending"], true);
    wait_until_read();
    // The failure is remembered, so asking again starts nothing.
    EXPECT_EQ(ask()["backfillPending"], false);
    // Resetting failures starts no reading by itself. It takes backfill as well, as in the next
    // call.
    EXPECT_EQ(parsed(asked(false, true))["backfillPending"], false);
    EXPECT_EQ(parsed(asked(true, true))["backfillPending"], true);
    wait_until_read();
    settings::set_current_account_puuid("");
    EXPECT_EQ(asked(), "current account unavailable");
}

}
}
