#include <gtest/gtest.h>
#include "base/core/async.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/training_profiles.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_store {
namespace {

void remember(const char* scope, std::string_view summoner) {
    TaskPool tasks;
    remember_last_connected_account(tasks, scope, parsed(summoner));
    while (!tasks.running().empty()) std::this_thread::yield();
}

TEST(ConnectedAccounts, TheLastOneIsRememberedForEachUser) {
    const test::MatchDataFolder data;
    EXPECT_FALSE(read_last_connected_account("a"));
    EXPECT_FALSE(std::filesystem::exists(data.path()));
    remember("a", R"({"puuid":" ","gameName":"x"})");
    EXPECT_FALSE(std::filesystem::exists(data.path()));

    remember("a", R"({"puuid":" p-1 ","gameName":" ","displayName":" Anna ","profileIconId":"7","summonerLevel":1.5})");
    remember("b", R"({"puuid":"p-2","gameName":"Ben","tagLine":"EUW"})");
    store_last_connected_ranked("a", "p-1", parsed(R"(["gold"])"));
    store_last_connected_ranked("a", "p-2", parsed(R"(["silver"])"));
    auto last = read_last_connected_account("a").value();
    EXPECT_EQ(last.puuid, "p-1");
    EXPECT_GT(last.profile["lastConnectedAt"].as_i64().value_or(0), 0);
    EXPECT_EQ(last.profile["rank"]["queues"], parsed(R"(["gold"])"));
    last.profile.erase("lastConnectedAt");
    last.profile.erase("rank");
    EXPECT_EQ(last.profile.to_text(), R"({"gameName":"Anna","profileIconId":7,"summonerLevel":0,"tagLine":""})");
    EXPECT_EQ(read_last_connected_ranked("a", " p-1 ").value()["queues"], parsed(R"(["gold"])"));
    EXPECT_FALSE(read_last_connected_ranked("b", "p-2"));

    // A clock that was set back doesn't make an older report the last one.
    Database database = open_match_data_hub().value();
    ASSERT_TRUE(database.run("UPDATE last_connected_accounts SET last_connected_at = last_connected_at + 100000"));
    remember("a", R"({"puuid":"p-1","gameName":"Other"})");
    remember("a", R"({"puuid":"p-3","gameName":"Third"})");
    EXPECT_EQ(read_last_connected_account("a")->profile["gameName"], "Anna");
    ASSERT_TRUE(database.run("UPDATE last_connected_accounts SET snapshot_json = '7'"));
    EXPECT_FALSE(read_last_connected_account("a"));
}

// Reports come on threads that the whole program waits for.
TEST(ConnectedAccounts, NobodyWaitsForALockedDatabase) {
    const test::MatchDataFolder data;
    Database database = open_match_data_hub().value();
    TaskPool tasks;
    ASSERT_TRUE(database.transaction([&]() -> Result<> {
        remember_last_connected_account(tasks, "a", parsed(R"({"puuid":"p-1"})"));
        EXPECT_FALSE(read_last_connected_account("a"));
        return {};
    }));
    while (!tasks.running().empty()) std::this_thread::yield();
    EXPECT_TRUE(read_last_connected_account("a"));
}

Result<> store_profile(const char* user, const char* account, const Json& profile) {
    return update_training_challenge_profile(user, account,
                                             [&](const auto&) -> Result<std::optional<Json>> { return profile; });
}

TEST(TrainingProfiles, EachUserHasHisOwn) {
    const test::MatchDataFolder data;
    EXPECT_FALSE(load_training_challenge_profile_row("a", "riot:p-1").value());
    ASSERT_TRUE(store_profile("a", "riot:p-1", 1));
    ASSERT_TRUE(store_profile("b", "riot:p-1", 2));
    ASSERT_TRUE(store_profile("a", "riot:p-1", 3));
    EXPECT_EQ(load_training_challenge_profile_row("a", "riot:p-1").value(), Json(3));
    EXPECT_EQ(load_training_challenge_profile_row("b", "riot:p-1").value(), Json(2));
}

TEST(TrainingProfiles, AnOldOneIsClaimedOnce) {
    const test::MatchDataFolder data;
    for (const char* nobody : {"riot:unbound", "legacy:unbound"})
        EXPECT_EQ(claim_legacy_training_profile("a", nobody, 1), false);
    EXPECT_FALSE(std::filesystem::exists(data.path()));

    // A profile that exists is never replaced, and the old one can still be claimed by another.
    ASSERT_TRUE(store_profile("a", "riot:p-1", 2));
    EXPECT_FALSE(claim_legacy_training_profile("a", "riot:p-1", 1));
    EXPECT_EQ(claim_legacy_training_profile("b", "riot:p-1", 1), true);
    EXPECT_EQ(claim_legacy_training_profile("c", "riot:p-3", 1), false);
    EXPECT_EQ(load_training_challenge_profile_row("a", "riot:p-1").value(), Json(2));
    EXPECT_EQ(load_training_challenge_profile_row("b", "riot:p-1").value(), Json(1));
    EXPECT_FALSE(load_training_challenge_profile_row("c", "riot:p-3").value());
}

}
}
