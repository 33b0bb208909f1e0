/*
 * Checks the commands that hand out a player's match evidence and keep the match database small.
 * Requests go through the registry as JSON, so parsing, refusal texts and results are tested
 * together. The fixture names the active account before any call, since requests without an
 * account key fall back to it. The retention test writes rows straight into the database and then
 * reads the command's report and the surviving rows.
 */
#include "commands/matches/match_data_commands.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/settings/account_identity.hpp"
#include "support/commands/command_test.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"
#include "support/settled_clock.hpp"

namespace tarnivel::commands {
namespace {

struct MatchDataCommands : test::CommandTest {
    test::MatchDataFolder data;

    MatchDataCommands() {
        // The account is set without any settings object, so it outlives the fixture. The
        // destructor empties it again, or later tests would start with this player signed in.
        settings::set_current_account_puuid("p-1");
        add_match_data_commands(registry);
    }
    ~MatchDataCommands() override { settings::set_current_account_puuid(""); }

    std::string bundle(std::string_view request) {
        return call("match_data_get_evidence_bundle", fmt::format(R"({{"payload":{}}})", request));
    }
};

TEST_F(MatchDataCommands, TheBundleIsThatOfThePlayerWhoIsThere) {
    const char* no_game = "match evidence bundle requires gameId";
    const char* other_player = "requested account does not match active Riot account";
    for (const auto& [request, answer] :
         {std::pair("{}", no_game), std::pair(R"({"gameId":null,"game_id":7})", no_game),
          std::pair(R"({"gameId":7,"accountKey":"riot:p-2"})", other_player)})
        EXPECT_EQ(bundle(request), answer) << request;
    // A game id given as text is read as the number 7, and a blank account key counts as none, so
    // the answer is for riot:p-1. An unknown game is an empty bundle, not an error.
    const std::string unknown = bundle(R"({"game_id":"7","account_key":" "})");
    EXPECT_EQ(unknown,
              R"({"accountKey":"riot:p-1","cachedAt":null,"conflicts":[],"coverage":{"match":0.0,)"
              R"("officialMatchAvailable":false,"officialTimelineAvailable":false,"timeline":0.0},"data":null,)"
              R"("gameId":7,"primarySource":"unavailable","schemaVersion":"match_evidence_bundle_v1",)"
              R"("sources":[]})");
    ASSERT_TRUE(match_store::store_canonical_match("riot:p-1", 7, "lcu", parsed(R"({"a":1})")));
    const Json known = parsed(bundle(R"({"gameId":7,"accountKey":"riot:p-1"})"));
    EXPECT_EQ(known["data"]["canonicalMatch"]["data"]["a"], 1);
}

TEST_F(MatchDataCommands, CleaningUpSparesWhatIsNeeded) {
    test::settle_clock();
    Database database = match_store::open_match_data_hub().value();
    // The age in days becomes a time in milliseconds, used for both fetching and last access. The
    // blob stays empty: the sizes that count are those in payload_bytes, so ten gibibytes cost
    // nothing here.
    const auto store = [&](int game, std::int64_t age_days, std::int64_t bytes) {
        const std::int64_t time = system_clock().unix_ms() - age_days * 24 * 60 * 60 * 1000;
        ASSERT_TRUE(
            database.run("INSERT INTO source_snapshots(account_key, game_id, source, snapshot_kind, "
                         "payload_hash, fetched_at, last_accessed_at, payload_bytes, payload_blob) "
                         "VALUES('riot:p-1', ?1, '', '', '', ?2, ?2, ?3, x'')",
                         {game, time, bytes}));
    };
    const auto games = [&] {
        return std::get<std::string>(
            database.value("SELECT group_concat(game_id) FROM (SELECT * FROM source_snapshots ORDER BY game_id)")
                .value());
    };
    // This reference is what keeps game 1, which at 200 days is older than game 2 that expires.
    ASSERT_TRUE(database.run("INSERT INTO artifact_refs VALUES('riot:p-1', 1, 'recording', 'r', '', '', 0, 0, 0, 1)"));
    store(1, 200, 1);
    store(2, 181, 1);
    // Once game 2 has expired, 1 + (10737418240 - 1) bytes remain, which is exactly the quota, so
    // nothing is removed for its size.
    store(3, 179, (10ll << 30) - 1);
    const Json report = parsed(call("match_data_run_retention"));
    EXPECT_EQ(report["officialSnapshots"].to_text(),
              R"({"expiredSnapshotsRemoved":1,"protectedOutcomesRemoved":0,"quotaSnapshotsRemoved":0,)"
              R"("remainingRawSnapshotBytes":10737418240,"success":true})");
    EXPECT_EQ(report["replayArtifacts"]["schemaVersion"], "replay_artifact_retention_v1");
    EXPECT_EQ(games(), "1,3");

    // One byte too many: the hundred that were used longest ago go at once.
    for (int game = 4; game <= 105; ++game) store(game, 178 - game, 1);
    // Games 4 to 105 are 174 to 73 days old. Game 1 is still protected, so the hundred are game 3
    // and games 4 to 102, which leaves four rows of one byte.
    EXPECT_EQ(parsed(call("match_data_run_retention"))["officialSnapshots"]["quotaSnapshotsRemoved"], 100);
    EXPECT_EQ(games(), "1,103,104,105");
    EXPECT_EQ(parsed(call("match_data_storage_status"))["rawSnapshotBytes"], 4);
}

}
}
