/*
 * Checks how ended recordings are found by the id of their game, and what can be read from them
 * afterwards. The fixture lets a running recorder play and end a match, and the tests then change
 * what lies on the disk: the source index, the manifest, the samples or the folder itself. A
 * lookup goes by the index or, without one, by the folders, and gives a recording to the user and
 * account it belongs to. Its entries then lead to samples, decisions, segments with the gaps
 * between them, and official match data.
 */
#include "services/recording/lookup/recorded_sessions.hpp"
#include <gmock/gmock.h>
#include <fstream>
#include "services/recording/lookup/recorded_samples.hpp"
#include "services/recording/lookup/recorded_segments.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/running_recorder.hpp"
#include "support/patience.hpp"

namespace tarnivel::recording {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

struct RecordedSessions : RunningRecorder {
    // The folder is noted while the match runs and there is a session to ask. Ending the match
    // isn't enough by itself: the tick after it lets the recorder finish the recording.
    fs::path record() {
        play_on(5);
        fs::path recording = recorder().session().value().folder;
        end_match();
        EXPECT_TRUE(tick());
        return recording;
    }
    // Changes the manifest on the disk alone, so that it can contradict what the index and the
    // other documents say.
    void change_manifest(const fs::path& recording, const char* key, Json value) {
        Json stored = manifest(recording);
        stored.set(key, std::move(value));
        replace_json(recording / session_files::manifest, stored).value();
    }
};

TEST_F(RecordedSessions, AreFoundAsSoonAsTheyHaveEnded) {
    play_on(5);
    EXPECT_THAT(find_recording_source_index(7001), IsEmpty()) << "it is still being written";
    end_match();
    ASSERT_TRUE(tick());
    const auto found = find_recording_source_index(7001);
    ASSERT_THAT(found, SizeIs(1));
    EXPECT_EQ(found[0]["stopReason"], Json("phase-exit"));
    EXPECT_EQ(found[0]["status"], Json("finished")) << "the index's entry, which knows more than the folder";
    EXPECT_THAT(find_recording_source_index(7), IsEmpty());
    // 7 and 700 are beginnings of 7001, so a lookup that compared only the start of a folder's
    // number would find the recording here.
    EXPECT_THAT(find_recording_source_index(700), IsEmpty());

    // Without the index the lookup has to go through the folders and take the account from their
    // own documents.
    fs::remove(root() / source_index_name);
    const auto without_index = find_recording_source_index(7001);
    ASSERT_THAT(without_index, SizeIs(1));
    EXPECT_EQ(without_index[0]["accountKey"], Json("riot:me"));
}

TEST_F(RecordedSessions, BelongToWhoPlayedThem) {
    const fs::path recording = record();
    struct Case {
        const char *user, *account;
        std::size_t found;
    };
    // User and account must both fit, and an empty one fits nothing.
    const Case cases[] = {{"lena", "me", 1}, {"lena", "other", 0}, {"mia", "me", 0}, {"", "me", 0}, {"lena", "", 0}};
    // The round with the index comes first, since the index is removed for the second and isn't
    // made again.
    for (const bool indexed : {true, false}) {
        if (!indexed) fs::remove(root() / source_index_name);
        for (const Case& c : cases) {
            settings::set_current_user_scope(c.user);
            settings::set_current_account_puuid(c.account);
            EXPECT_THAT(find_recording_source_index(7001), SizeIs(c.found)) << c.user << " " << c.account << indexed;
        }
    }
    settings::set_current_user_scope("lena");
    settings::set_current_account_puuid("me");
    // The recording's own word counts, whatever else is said of it.
    change_manifest(recording, "accountKey", "riot:other");
    EXPECT_THAT(find_recording_source_index(7001), IsEmpty());
    change_manifest(recording, "accountKey", "riot:unbound");
    EXPECT_THAT(find_recording_source_index(7001), IsEmpty());
}

TEST_F(RecordedSessions, WithoutAnAccountBelongToWhomTheirSamplesName) {
    const fs::path recording = record();
    fs::remove(root() / source_index_name);
    // With the index gone and these keys taken out of both documents, nothing names the owner.
    // What is left is the player's name in the samples, which is looked up among the participants
    // of the stored match.
    for (const char* document : {"manifest.json", "scene_index.json"}) {
        Json stored = read_json(recording / document).value();
        for (const char* key : {"accountKey", "userScopeKey", "sessionMode"}) stored.erase(key);
        replace_json(recording / document, stored).value();
    }
    struct Case {
        const char* name;
        const char* participants;
        std::size_t found;
    };
    // The name must belong to one participant, and that one must have the account's puuid. Upper
    // and lower case don't matter, and the name may stand in one field as Tester#EUW or be split
    // into name and tag line.
    const Case cases[] = {
        {"nobody of that name", R"([{"player": {"puuid": "me", "gameName": "Other"}}])", 0},
        {"somebody else", R"([{"player": {"puuid": "x", "summonerName": "tester#euw"}}])", 0},
        {"two of that name", R"([{"puuid": "me", "riotId": "Tester#EUW"}, {"puuid": "x", "riotId": "Tester#EUW"}])", 0},
        {"the player", R"([{"player": {"puuid": "me", "riotIdGameName": "tester", "riotIdTagline": "EUW"}}])", 1}};
    for (const Case& c : cases) {
        match_store::store_canonical_match("riot:me", 7001, "lcu",
                                           Json::object({{"gameId", 7001}, {"participants", parsed(c.participants)}}))
            .value();
        const auto found = find_recording_source_index(7001);
        ASSERT_THAT(found, SizeIs(c.found)) << c.name;
        // The entry names the account that was worked out, though the documents still name none.
        for (const Json& record : found) EXPECT_EQ(record["accountKey"], Json("riot:me"));
    }
}

TEST_F(RecordedSessions, AnIndexNamesNoFileElsewhere) {
    const fs::path recording = record();
    recorder().tasks.stop_all();  // or its search for official data would write here again
    const fs::path outside = folder.path() / "game_7001_x_razu_razerudu";
    fs::rename(recording, outside);
    // The index entry now points at a real scene index outside the recordings, which must not be
    // followed.
    change_source_index(root(), 1, [&](Json& sessions) {
        sessions.member(recording.filename().string())
            .set("sceneIndexPath", (outside / session_files::scene_index).string());
    }).value();
    EXPECT_THAT(find_recording_source_index(7001), IsEmpty());
    // Here the recording's own name stands in the right place again, but as a link that leads
    // outside.
    fs::create_directory_symlink(outside, recording);
    EXPECT_THAT(find_recording_source_index(7001), IsEmpty());
}

TEST_F(RecordedSessions, GiveBackTheirSamplesInTheOrderOfTheMatch) {
    const fs::path recording = record();
    const auto kept = live_client_samples_for_game(7001, 10);
    ASSERT_THAT(kept, SizeIs(2));
    EXPECT_EQ(kept[0]["sampleIndex"], Json(1));
    EXPECT_TRUE(kept[0]["allGameData"].is_object());
    EXPECT_FALSE(kept[0].contains("telemetryGzipBase64"));
    EXPECT_EQ(live_client_samples_for_game(7001, 1)[0]["sampleIndex"], Json(2)) << "the last ones remain";

    // Three lines are added: one of another account, one that is broken, and one of the player's
    // own with game time 1 and thus older than the rest.
    std::ofstream(recording / session_files::samples, std::ios::app)
        << R"({"gameId": 7001, "accountKey": "riot:other", "gameTimeMs": 1})"
        << "\n{\n"
        << parsed(R"({"gameId": 7001, "accountKey": "riot:me", "gameTimeMs": 1, "replayContext": {"a": 1},
               "runtimeAuthority": {"status": {"selected": {"tone": "red", "kind": null, "extra": 1}}}})")
               .to_text()
        << "\n";
    const auto all = live_client_samples_for_game(7001, 10);
    // The two recorded samples and the added one of the same account. Sorting by game time puts
    // the added one first, though it stands last in the file.
    ASSERT_THAT(all, SizeIs(3));
    EXPECT_FALSE(all[0].contains("replayContext")) << "only what reviews read";
    const Json summary = recording_review_runtime_summary(7001);
    EXPECT_EQ(summary["sample_count"], Json(3));
    // Of the selected status just the tone is left: kind is null and extra is unknown.
    EXPECT_EQ(summary.at_pointer("/timeline/0/status_light"), Json::object({{"tone", "red"}}));
    EXPECT_EQ(recording_review_runtime_summary(8)["reason"], Json("recording_source_index_missing"));
}

TEST_F(RecordedSessions, GiveBackWhatTheCoachDecided) {
    play_on(5);
    for (const char* kind : {"one", "two"})
        runtime.append_runtime_decision_event(Json::object({{"eventKind", kind}, {"gameId", 7001}}));
    // Decisions are written on the side, so the match mustn't end here before both have reached
    // the disk.
    ASSERT_TRUE(recorder().side_files.wait_until_written(Scope().within(test::patience)));
    end_match();
    ASSERT_TRUE(tick());
    EXPECT_THAT(runtime_decision_event_sources(7001, 10), SizeIs(2));
    EXPECT_THAT(runtime_decision_event_sources(7001, 1), SizeIs(1));
    EXPECT_THAT(runtime_decision_event_sources(7002, 10), IsEmpty());
}

TEST_F(RecordedSessions, SayWhatLiesBetweenThem) {
    play_on(5);
    // Switching telemetry off in the middle of the match ends the first recording, and switching
    // it on again begins a second one. The steps played in between are the gap.
    settings.commit_setting_value("recordingPreferences", parsed(R"({"telemetryEnabled": false})")).value();
    play_on(20);
    settings.commit_setting_value("recordingPreferences", Json::object()).value();
    play_on(3);
    end_match();
    ASSERT_TRUE(tick());
    const auto found = build_session_segments(find_recording_source_index(7001));
    ASSERT_THAT(found.segments.items(), SizeIs(2));
    EXPECT_EQ(found.segments[0]["stopReason"], Json("disabled"));
    EXPECT_EQ(found.segments[0]["unfinalized"], Json(false));
    ASSERT_THAT(found.coverage_gaps.items(), SizeIs(1));
    const Json& gap = found.coverage_gaps[0];
    EXPECT_EQ(gap["basis"], Json("gameTime"));
    // The gap reaches from the last sample of the first recording to the first sample of the
    // second, in game time.
    EXPECT_EQ(gap["startMs"], found.segments[0]["lastGameTimeMs"]);
    EXPECT_EQ(gap["endMs"], found.segments[1]["firstGameTimeMs"]);

    const auto entries = find_recording_source_index(7001);
    // This line becomes the last of the first segment. Its time is a string under the old name
    // game_time_ms and is still read as the number 77.
    std::ofstream(std::string(text_of(entries[0]["liveClientSamplesPath"])), std::ios::app)
        << R"({"game_id": 7001, "game_time_ms": "77"})"
        << "\n";
    EXPECT_EQ(build_session_segments(entries).segments[0]["lastGameTimeMs"], Json(77)) << "named as in older samples";
}

TEST_F(RecordedSessions, GiveBackTheOfficialDataOfTheirMatch) {
    const fs::path recording = record();
    recorder().tasks.stop_all();  // or its own search for these data would write too
    // Writes the archive with a chosen account into a recording that belongs to riot:me, so that
    // the two can agree or differ.
    const auto store = [&](std::string_view account) {
        replace_json(recording / "official_evidence.json",
                     Json::object({{"schemaVersion", "recording_official_archive_v1"},
                                   {"gameId", 7001},
                                   {"accountKey", account},
                                   {"userScopeKey", settings::current_user_scope_key()},
                                   {"detailAvailable", true},
                                   {"detailSource", "lcu"},
                                   {"detail", Json::object({{"gameId", 7001}})}}))
            .value();
    };
    store("riot:me");
    const auto detail = read_official_evidence_for_game(7001, "riot:me", "detail");
    ASSERT_TRUE(detail);
    EXPECT_EQ(detail->source, "recording-official:lcu");
    // The archive holds the detail but no timeline, and the lack of one part must not be covered
    // by the other.
    EXPECT_FALSE(read_official_evidence_for_game(7001, "riot:me", "timeline"));
    EXPECT_FALSE(read_official_evidence_for_game(7001, "riot:other", "detail"));
    // Now the archive itself names another account, so it is refused although the recording around
    // it is the right one.
    store("riot:other");
    EXPECT_FALSE(read_official_evidence_for_game(7001, "riot:me", "detail"));
}

}
}
