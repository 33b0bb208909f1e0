/*
 * Checks how the official record of a match is fetched after its recording has ended and kept in a
 * receipt in the recording's folder. The fixture makes finished recordings and plays the source:
 * answer() counts the questions and can refuse the first few. Fetches run on a task pool and pause
 * on a manual clock, so the tests move that clock until no fetch is in flight and then read the
 * receipt. Retries, a change of player, storage clean-up and the later sweep over pending receipts
 * are covered.
 */
#include "services/recording/replay/official_archive.hpp"
#include <gmock/gmock.h>
#include "services/recording/replay/replay_archive.hpp"
#include "services/recording/running_recorder.hpp"
#include "services/recording/storage/stored_recordings.hpp"
#include "support/patience.hpp"
#include "support/recording/older_files.hpp"

namespace tarnivel::recording {
namespace {

// Recordings that have ended, and somebody who tells of their matches
struct OfficialRecords : testing::Test {
    OfficialRecords() {
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("me");
    }
    ~OfficialRecords() override {
        // Running fetches call answer() and use members of this fixture, so they have to end
        // before the player is reset and the members are destroyed.
        tasks.stop_all();
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }

    fs::path recording(std::int64_t game_id) {
        RecordingSession session;
        session.folder = recording_raw_root().value() / fmt::format("game_{}{}", game_id, session_suffix);
        session.identity = {settings::current_user_scope_key(), settings::current_account_key(), game_id};
        // The first receipt is written here and has to be there before it is read back. The
        // manifest is then a copy of it with the status "finished".
        archive_replay_context(session).value();
        Json manifest = receipt(session.folder);
        manifest.set("lifecycleStatus", "finished");
        replace_json(session.file(session_files::manifest), manifest).value();
        return session.folder;
    }
    static Json receipt(const fs::path& folder) { return read_json(folder / session_files::official_evidence).value(); }

    Result<OfficialDocument> answer(const char* kind, const Json& document) {
        // A kind without an entry in available_from reads as 0 and is answered at once. With 2 the
        // first question fails and the second succeeds.
        const auto count = ++(*asked.lock())[kind];
        if (count < available_from[kind]) return fail("not yet");
        return OfficialDocument{document, "sgp"};
    }
    // Until nobody asks for that recording's match any more; the clock moves on meanwhile.
    void wait_for(const fs::path& folder) {
        // Pauses between attempts run on the manual clock, so without these steps of one second a
        // waiting fetch would never go on.
        EXPECT_TRUE(test::eventually([&] {
            clock.advance(1s);
            return !official_archive_fetch_in_flight(folder);
        }));
    }

    test::TemporaryFolder disk;
    test::Variable data{"APPDATA", disk.path().string()};
    test::CapturedLog log;
    ManualClock clock;
    Guarded<std::map<std::string, int>> asked;
    std::map<std::string, int> available_from;
    Json detail = parsed(R"({"gameId": 7, "participants": [], "chatToken": "x"})"),
         timeline = parsed(R"({"frames": [1]})");
    TaskPool tasks{clock};
    OfficialArchive archive{{[this](const Scope&, std::int64_t) { return answer("detail", detail); },
                             [this](const Scope&, std::int64_t) { return answer("timeline", timeline); }},
                            tasks};
};

TEST_F(OfficialRecords, AreAskedForUntilBothAreThere) {
    const fs::path folder = recording(7);
    // The timeline comes only with the second question, so two attempts are needed. The detail is
    // kept from the first and not asked for again, which gives the counts 1 and 2 below. Its
    // chatToken does not get into the receipt.
    available_from["timeline"] = 2;
    archive.schedule_official_archive_fetch(folder, match_of_current_player(7));
    wait_for(folder);
    const Json kept = receipt(folder);
    EXPECT_EQ(kept["status"], "available");
    EXPECT_EQ(kept["attempts"], 2);
    EXPECT_EQ(kept["detail"], parsed(R"({"gameId": 7, "participants": []})"));
    EXPECT_EQ(asked.copy(), (std::map<std::string, int>{{"detail", 1}, {"timeline", 2}}));

    const RecordedMatch match = match_of_current_player(7);
    EXPECT_EQ(read_official_archive_entry(kept, match, "timeline")->source, "recording-official:sgp");
    // An entry is given only for its own match and with its source, so match 8 gets none, and
    // neither does a receipt whose timelineSource is null.
    EXPECT_FALSE(read_official_archive_entry(kept, {8, match.account, match.user_scope}, "timeline"));
    EXPECT_FALSE(read_official_archive_entry(changed(kept, R"({"timelineSource": null})"), match, "timeline"));

    archive.schedule_official_archive_fetch(folder, match);
    wait_for(folder);
    EXPECT_EQ(receipt(folder), kept) << "what is there is not asked for again";
}

TEST_F(OfficialRecords, StayPendingWithoutAWholeAnswer) {
    const fs::path folder = recording(7);
    // A detail of another match and a timeline without frames both count as no answer. After three
    // attempts the receipt stays pending, with the next try 300'000 ms later, which is five
    // minutes.
    detail = parsed(R"({"gameId": 8})");
    timeline = parsed(R"({"frames": []})");
    archive.schedule_official_archive_fetch(folder, match_of_current_player(7));
    wait_for(folder);
    const Json kept = receipt(folder);
    EXPECT_EQ(kept["status"], "pending");
    EXPECT_EQ(kept["attempts"], 3);
    EXPECT_EQ(kept["nextRetryAtUnixMs"].as_u64().value() - kept["updatedAtUnixMs"].as_u64().value(), 300'000u);
    EXPECT_FALSE(kept.contains("detail"));
}

TEST_F(OfficialRecords, ThatNobodyHasAreAskedForEverMoreRarely) {
    const fs::path folder = recording(7);
    timeline = parsed(R"({"frames": []})");
    std::vector<std::uint64_t> minutes;
    // Each round is scheduled without waiting for the time set in the receipt. The pause doubles
    // from 5 minutes to 320 in the seventh round and stays there.
    for (int round = 0; round < 10; ++round) {
        archive.schedule_official_archive_fetch(folder, match_of_current_player(7));
        wait_for(folder);
        const Json kept = receipt(folder);
        minutes.push_back((kept["nextRetryAtUnixMs"].as_u64().value() - kept["updatedAtUnixMs"].as_u64().value()) /
                          60'000);
    }
    EXPECT_THAT(minutes, testing::ElementsAre(5, 10, 20, 40, 80, 160, 320, 320, 320, 320));
}

TEST_F(OfficialRecords, AreNotKeptForWhoHasLeft) {
    const fs::path folder = recording(7);
    const RecordedMatch match = match_of_current_player(7);
    available_from["timeline"] = 9;
    archive.schedule_official_archive_fetch(folder, match);
    // The clock stands still meanwhile, so the fetch waits after its first attempt while the
    // player changes.
    ASSERT_TRUE(test::eventually([&] { return receipt(folder)["attempts"] == Json(1); }));
    settings::set_current_account_puuid("somebody else");
    wait_for(folder);
    EXPECT_EQ(receipt(folder)["attempts"], 1);

    // This match belongs to the player who has left, so no fetch is even begun.
    archive.schedule_official_archive_fetch(folder, match);
    EXPECT_FALSE(official_archive_fetch_in_flight(folder));
    archive.schedule_official_archive_fetch(folder, match_of_current_player(7));
    wait_for(folder);
    EXPECT_EQ(log.count("recording: official evidence remains pending"), 1) << "its receipt is another player's";
}

TEST_F(OfficialRecords, KeepCleanUpAwayWhileTheyAreAskedFor) {
    const fs::path folder = recording(7);
    replace_json(folder / session_files::scene_index, parsed(R"({"scenes": []})")).value();
    const auto skipped = [] {
        // A limit of one byte gives the clean-up a reason to look at the recording, whose
        // skippedReason then tells whether it was passed over.
        return run_storage_maintenance(parsed(R"({"maxBytes": 1})"), "")["quotaSessions"][0]["skippedReason"];
    };
    // The missing timeline makes the fetch wait for the clock, which does not move before the
    // first check, so it is still in flight then.
    available_from["timeline"] = 9;
    archive.schedule_official_archive_fetch(folder, match_of_current_player(7));
    EXPECT_EQ(skipped(), "active_session");
    wait_for(folder);
    EXPECT_EQ(skipped(), Json());
}

// Nobody ever has the record of some matches, and those recordings go with the others of their time.
TEST_F(OfficialRecords, LeaveTheAgeOfARecordingAsItIs) {
    const fs::path folder = recording(7);
    test::make_older(folder, 40);
    // The attempts are counted in the receipt, so its file is rewritten during the fetch, and the
    // age must not follow that.
    const auto age = [&] { return read_stored_session(folder.parent_path(), folder).modified_ms; };
    const std::uint64_t before = age();
    available_from["timeline"] = 9;
    archive.schedule_official_archive_fetch(folder, match_of_current_player(7));
    wait_for(folder);
    EXPECT_EQ(receipt(folder)["attempts"], 3);
    EXPECT_EQ(age(), before);
}

TEST_F(OfficialRecords, AreAskedForLaterTwoAtATime) {
    // The fixture's detail is of match 7, so none of these three gets a whole answer, and one
    // whose turn has come ends up with three attempts.
    const std::vector<fs::path> due = {recording(1), recording(2), recording(3)};
    const fs::path running = recording(4), young = recording(5), complete = recording(6);
    const auto change = [](const fs::path& file, const char* changes) {
        replace_json(file, changed(read_json(file).value(), changes)).value();
    };
    // Each of these has one reason to be passed over: it is still being recorded, its next try
    // lies far ahead, or its record is already there.
    change(running / session_files::manifest, R"({"lifecycleStatus": "recording"})");
    change(young / session_files::official_evidence, R"({"nextRetryAtUnixMs": 9000000000000})");
    change(complete / session_files::official_evidence, R"({"status": "available"})");
    const auto attempted = [&] {
        int count = 0;
        for (const fs::path& each : due) count += receipt(each)["attempts"] == Json(3);
        return count;
    };
    const auto sweep_until = [&](int count) {
        for (int i = 0; i < 3; ++i) archive.retry_pending_official_archives();  // all but the first come too early
        EXPECT_TRUE(test::eventually([&] {
            clock.advance(1s);
            return attempted() == count;
        }));
    };
    sweep_until(2);
    EXPECT_EQ(receipt(due.front())["attempts"], 0) << "the oldest comes last";
    // After this pause another sweep is let through, and it reaches the recording that the first
    // one left.
    clock.advance(30s);
    sweep_until(3);
    // The pool is stopped before the last look, so that no fetch can still change these receipts.
    tasks.stop_all();
    for (const fs::path& each : {running, young, complete}) EXPECT_EQ(receipt(each)["attempts"], 0);
}

}
}
