/*
 * Checks what is kept beside a recording so that it can be replayed later: the static catalogues
 * of the build, a receipt for the official record, and the settings and game state behind each
 * sample. ReplayArchive calls archive_replay_context on an empty folder and then on one that has
 * been altered, which shows what a repeated call keeps, renews or refuses. Two tests cover the
 * filters that decide which values may be archived at all. The RunningRecorder tests build context
 * records from live state, then play a match and read its samples back with the context restored.
 */
#include "services/recording/replay/replay_archive.hpp"
#include <gmock/gmock.h>
#include <fstream>
#include "base/core/hashing.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/replay/replay_context.hpp"
#include "services/recording/running_recorder.hpp"

namespace tarnivel::recording {
namespace {

using testing::SizeIs;

struct ReplayArchive : testing::Test {
    ReplayArchive() {
        // Folder and identity are all that these tests give the session. The identity holds user
        // scope, account and game, and it is what a later call is compared with.
        session.folder = folder.path();
        session.identity = {"tarnivel:lena", "riot:me", 7};
    }
    Json document(std::string_view name) const { return read_json(folder.path() / name).value(); }

    test::TemporaryFolder folder;
    RecordingSession session;
};

TEST_F(ReplayArchive, HoldsWhatThisBuildKnows) {
    ASSERT_TRUE(archive_replay_context(session));
    const Json& inputs = replay_static_inputs();
    ASSERT_THAT(inputs["catalogs"], SizeIs(8));
    for (const Json& entry : inputs["catalogs"].items()) {
        const Json kept = document(text_of(entry["file"]));
        // The hash is taken over the parsed document written out again, so it depends on the
        // content and not on how the file is laid out.
        EXPECT_EQ(sha256_hex(kept.to_text()), text_of(entry["canonicalSha256"]));
        EXPECT_FALSE(text_of(entry["version"]).empty()) << entry.to_text();
    }
    EXPECT_EQ(text_of(inputs["sourceCommit"]).size(), 40u);

    const Json archive = document("replay_context.json");
    // Snapshots are stored under their own id and lastSnapshotId points to the current one, which
    // leaves room for those of other builds.
    EXPECT_EQ(archive["snapshots"][text_of(archive["lastSnapshotId"])], inputs);
    EXPECT_EQ(document("official_evidence.json"), parsed(R"({"schemaVersion": "recording_official_archive_v1",
        "gameId": 7, "accountKey": "riot:me", "userScopeKey": "tarnivel:lena", "status": "pending", "attempts": 0,
        "nextRetryAtUnixMs": 0, "detailAvailable": false, "timelineAvailable": false})"));
}

TEST_F(ReplayArchive, KeepsWhatAnotherBuildHasWritten) {
    ASSERT_TRUE(archive_replay_context(session));
    const fs::path file = folder.path() / "replay_context.json", receipt = folder.path() / "official_evidence.json";
    // Stands for the snapshot of another build. The next call must add its own beside it, which
    // makes two.
    replace_json(file, changed_at(document("replay_context.json"), "/snapshots/older", 1)).value();
    // This receipt has lost its identity fields and still must not be reset to pending, or an
    // official record already marked available would count as missing again.
    replace_json(receipt, Json::object({{"status", "available"}})).value();
    ASSERT_TRUE(archive_replay_context(session));
    EXPECT_THAT(document("replay_context.json")["snapshots"], SizeIs(2));
    EXPECT_EQ(document("official_evidence.json")["status"], "available");

    // The temporary stream is closed at the end of the statement, so the broken text is on disk
    // before the next call reads it. The snapshot added above is lost with the file, and only the
    // current one is written again.
    std::ofstream(file) << "{";
    ASSERT_TRUE(archive_replay_context(session)) << "a damaged one is made anew";
    EXPECT_THAT(document("replay_context.json")["snapshots"], SizeIs(1));
}

TEST_F(ReplayArchive, IsNeverWrittenForSomebodyElseOrOverAnotherCatalogue) {
    ASSERT_TRUE(archive_replay_context(session));
    // Removed so that its absence after the loop proves that a refused call wrote no receipt.
    fs::remove(folder.path() / "official_evidence.json");
    // Each differs from the archived identity in one field: user scope, account, or a game that is
    // not known.
    const SessionIdentity others[] = {
        {"tarnivel:mia", "riot:me", 7}, {"tarnivel:lena", "riot:other", 7}, {"tarnivel:lena", "riot:me", {}}};
    for (const SessionIdentity& other : others) {
        RecordingSession theirs = session;
        theirs.identity = other;
        EXPECT_EQ(archive_replay_context(theirs).error().text(), "replay archive binding mismatch");
    }
    EXPECT_FALSE(fs::exists(folder.path() / "official_evidence.json"));

    // A catalogue file that is already there is checked and not replaced. An empty object is
    // readable but has another hash, while a broken file gets an error of its own.
    const fs::path catalogue = folder.path() / text_of(replay_static_inputs()["catalogs"][0]["file"]);
    replace_json(catalogue, Json::object()).value();
    EXPECT_EQ(archive_replay_context(session).error().text(), "replay static snapshot hash mismatch");
    std::ofstream(catalogue) << "{";
    EXPECT_EQ(archive_replay_context(session).error().message(), "unreadable replay static snapshot");
}

TEST(ReplayContext, NamesNoSecretAndNoChat) {
    // Keys are matched without regard to case, also as part of a longer name and inside lists. The
    // whole entry goes, even when its value is an empty list, while an ordinary key with a null
    // value stays.
    EXPECT_EQ(sanitize_archive_value(parsed(R"({"volume": 3, "refreshToken": "x", "API_KEY": 1, "list":
        [{"Chatlog": {"a": 1}, "kept": null}, 2], "userAuthorizations": []})")),
              parsed(R"({"volume": 3, "list": [{"kept": null}, 2]})"));
}

TEST(ReplayContext, KeepsOfTheRuntimeWhatTellsOfTheEnemyJungler) {
    // A known name is not enough by itself: selfPosition is kept below runtimeEvidence but not
    // below "other". What is kept is still cleared of secrets, as the token shows. Input that is
    // not an object gives null.
    EXPECT_EQ(reduce_cached_runtime(parsed(R"({"runtimeEvidence": {"selfPosition": {"x": 1, "token": 2},
        "cacheAgeMs": 3}, "other": {"selfPosition": 1}, "map_signal": 4, "startSide": "red"})")),
              parsed(R"({"runtimeEvidence": {"selfPosition": {"x": 1}}, "startSide": "red"})"));
    EXPECT_EQ(reduce_cached_runtime(parsed("[1]")), Json());
}

TEST_F(RunningRecorder, ASampleKnowsWhatShapedTheCoach) {
    const bridge::ServiceContext context = recorder().context;
    const auto record = [&](std::optional<std::int64_t> game_id, const SampleEvidence& evidence = {}) {
        return build_replay_context_record(context, game_id, evidence);
    };
    settings.commit_setting_value("coachVoiceSettings", parsed(R"({"volume": 3, "apiKey": "x"})")).value();
    // The lock lasts only for this statement, so it is free again before a record is built.
    bridge.area<bridge::DraftChoices>().lock()->lane_correction = parsed(R"({"mid": 1})");

    const Json alone = record(7001);
    EXPECT_EQ(alone["snapshotId"], replay_static_inputs()["snapshotId"]);
    EXPECT_EQ(alone["settings"]["coachVoiceSettings"], parsed(R"({"volume": 3})"));
    EXPECT_FALSE(alone["settings"].contains("authSession"));
    EXPECT_EQ(alone["lcu"]["laneCorrections"], parsed(R"({"mid": 1})"));
    EXPECT_EQ(alone["references"], Json());
    EXPECT_EQ(alone["inputCapture"]["questPlanObserved"], false);
    // Without the transport the queue stays null, although the game is already known to be the one
    // in the gameflow.
    EXPECT_EQ(alone["identity"], parsed(R"({"gameId": 7001, "queueId": null, "source": "lcu_gameflow",
        "gameflowBound": true, "transportAvailable": false})"));

    {
        // The block gives the lock back before the next record is built from what is set here.
        const auto client = bridge.inner.lock();
        client->lcu_transport_available = true;
        client->lcu_runtime_catalog = parsed(R"({"gameVersion": "16.15"})");
    }
    const Json coached = record(7001, {.coach_references = parsed(R"({"questPlan": null, "secretPlan": 1})")});
    EXPECT_EQ(coached["identity"]["queueId"], 420);
    EXPECT_EQ(coached["gameVersion"], "16.15");
    EXPECT_EQ(coached["references"], parsed(R"({"questPlan": null})"));
    // A quest plan that is null still counts as observed, since the coach did report on it; in the
    // record above there were no references at all. Names that are not expected, such as
    // secretPlan, are dropped.
    EXPECT_EQ(coached["inputCapture"]["questPlanObserved"], true);
    // A version that comes with the sample goes before the one in the runtime catalogue.
    EXPECT_EQ(record(7001, {.game_version = "16.16"})["gameVersion"], "16.16");
    EXPECT_EQ(record({})["identity"]["queueId"], Json());
    // Match 7002 is not the one in the gameflow, so the record must not claim to be bound to it.
    EXPECT_EQ(record(7002)["identity"]["gameflowBound"], false);
}

TEST_F(RunningRecorder, SamplesOfAMatchReferToEachOtherAndComeBackWhole) {
    play_on(5);
    // Changed between two stretches of play, so that early and late samples need different
    // contexts.
    settings.commit_setting_value("coachMode", "quiet").value();
    play_on(10);
    const fs::path recording = folders().front();
    EXPECT_EQ(manifest(recording)["replayArchive"]["contextReady"], true);

    const auto stored = samples(recording);
    ASSERT_THAT(stored, SizeIs(testing::Ge(4)));
    EXPECT_FALSE(stored[0].contains("replayContextRef"));
    EXPECT_EQ(stored.back()["replayContext"], parsed(R"({"references": null})")) << "nothing had changed";
    // A stored line may hold only what differs from earlier ones, so its settings cannot be read
    // from the line alone. Reading with RecordContent::whole puts the context together again, and
    // the early sample must not pick up the later coachMode.
    const auto whole = read_recorded_samples(recording / session_files::samples, 100, RecordContent::whole);
    ASSERT_EQ(whole.size(), stored.size());
    EXPECT_FALSE(whole[0]["replayContext"]["settings"].contains("coachMode"));
    EXPECT_EQ(whole.back()["replayContext"]["settings"]["coachMode"], "quiet");
    EXPECT_EQ(whole.back()["replayContext"]["snapshotId"], replay_static_inputs()["snapshotId"]);
}

}
}
