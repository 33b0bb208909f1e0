/*
 * Opens the match database in a temporary folder and checks its tables through plain counts.
 * Opening for writing creates whatever is missing, also when several threads do it at once or the
 * file lacks some parts, while opening for reading creates nothing. The rest covers what is stored
 * there: JSON documents as blobs with a hash, and account rows that are updated in place.
 */
#include "services/match_store/match_data_hub.hpp"
#include <gtest/gtest.h>
#include <thread>
#include <vector>
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_store {
namespace {

namespace fs = std::filesystem;

// Throws when the statement fails or yields something other than an integer, which fails the test.
std::int64_t count(Database& database, const char* statement) {
    return std::get<std::int64_t>(database.value(statement).value());
}

// A read-only opening must fail without leaving even a folder behind. After that, eight threads
// compete to create the tables.
TEST(MatchDataHub, FirstOpenersAllFindTheTables) {
    const test::MatchDataFolder data;
    EXPECT_FALSE(open_match_data_hub_read_only());
    EXPECT_FALSE(fs::exists(data.path()));
    {
        // The threads are joined where this block ends, so the counts below see eight finished
        // upserts, which must have left a single row.
        std::vector<std::jthread> openers;
        for (int i = 0; i < 8; ++i)
            openers.emplace_back([] {
                auto database = open_match_data_hub();
                ASSERT_TRUE(database) << database.error().text();
                const auto stored = upsert_account_row(*database, "riot:p-1");
                EXPECT_TRUE(stored) << stored.error().text();
            });
    }
    Database database = open_match_data_hub_read_only().value();
    EXPECT_EQ(count(database, "SELECT count(*) FROM accounts WHERE puuid = 'p-1'"), 1);
    EXPECT_EQ(count(database, "SELECT count(*) FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%'"),
              11);
    EXPECT_EQ(count(database, "SELECT count(*) FROM sqlite_master WHERE type = 'index' AND name LIKE 'idx%'"), 3);
    EXPECT_EQ(count(database, "PRAGMA user_version"), 1);
}

// The dropped table and index stand for an older file. Its user_version still is 1, so the version
// number alone can't tell that something is missing.
TEST(MatchDataHub, AnEarlierReleasesFileGetsWhatItLacks) {
    const test::MatchDataFolder data;
    {
        Database earlier = open_match_data_hub().value();
        ASSERT_TRUE(upsert_account_row(earlier, "riot:p-1"));
        ASSERT_TRUE(earlier.run_script("DROP TABLE last_connected_accounts; DROP INDEX idx_review_cache_lookup"));
    }
    Database database = open_match_data_hub().value();
    EXPECT_EQ(count(database, "SELECT count(*) FROM last_connected_accounts"), 0);
    EXPECT_EQ(count(database, "SELECT count(*) FROM sqlite_master WHERE name = 'idx_review_cache_lookup'"), 1);
    EXPECT_EQ(count(database, "SELECT count(*) FROM accounts"), 1);
}

// Somebody else's write must not hold up a reader.
TEST(MatchDataHub, OpensWhileAnotherWrites) {
    const test::MatchDataFolder data;
    Database writer = open_match_data_hub().value();
    // The second opening happens inside the callback, on the same thread. If it waited for this
    // transaction to end, it would wait in vain.
    ASSERT_TRUE(writer.transaction([&]() -> Result<> {
        EXPECT_TRUE(open_match_data_hub());
        return {};
    }));
}

// Key order doesn't change the hash, but 3.0 and 3 are different texts and so give different
// hashes.
TEST(MatchDataHub, DocumentsComeBackAndAreKnownByTheirText) {
    const Json document = parsed(R"({"b": 3.0, "a": [1, "ä\n"]})");
    const EncodedJson encoded = encode_with_hash(document);
    EXPECT_EQ(encoded.hash, json_hash(parsed(R"({"a": [1, "ä\n"], "b": 3.0})")));
    EXPECT_NE(encoded.hash, json_hash(parsed(R"({"a": [1, "ä\n"], "b": 3})")));
    EXPECT_EQ(encoded.hash.size(), 40u);
    EXPECT_EQ(encoded.blob, encode_blob(document));
    EXPECT_EQ(decode_blob(encoded.blob.bytes), document);
    // Nothing at all, plain JSON that was never encoded, and a blob without its first or its last
    // byte.
    for (const std::string& damaged : {std::string(), std::string("{}"), encoded.blob.bytes.substr(1),
                                       encoded.blob.bytes.substr(0, encoded.blob.bytes.size() - 1)})
        EXPECT_FALSE(decode_blob(damaged));
}

TEST(MatchDataHub, AnAccountKeepsWhatIsKnownOfIt) {
    const test::MatchDataFolder data;
    Database database = open_match_data_hub().value();
    ASSERT_TRUE(upsert_account_row(database, "legacy:unbound"));
    ASSERT_TRUE(upsert_account_row(database, "riot:p-1"));
    // Both times are set back to 1 so that the next upsert shows: riot:p-1 gets a new last_seen_at
    // and keeps created_at, and the unbound account, whose puuid is empty, keeps both.
    ASSERT_TRUE(database.run("UPDATE accounts SET created_at = 1, last_seen_at = 1"));
    ASSERT_TRUE(upsert_account_row(database, "riot:p-1"));
    EXPECT_EQ(count(database, "SELECT count(*) FROM accounts WHERE created_at = 1"), 2);
    EXPECT_EQ(count(database, "SELECT count(*) FROM accounts WHERE puuid = 'p-1' AND last_seen_at > 1"), 1);
    EXPECT_EQ(count(database, "SELECT count(*) FROM accounts WHERE puuid = '' AND last_seen_at = 1"), 1);
}

}
}
