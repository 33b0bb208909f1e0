/*
 * Checks which recordings on disk feed the reminders of a match, how recent matches are lined up
 * for a review, and which lines of their record files are accepted. RecordedSources writes small
 * recordings under a temporary APPDATA as the current player, and its tests then ask the lookup
 * functions about them. RecordsOfAMatch does without that lookup and hands index entries straight
 * to recording_session_sources. User scope and account are shared settings, so they must be set
 * before anything is recorded or asked for, and they are cleared afterwards. A last test pins the
 * key by which coach notes are told apart.
 */
#include "services/recording/replay/reminder_sources.hpp"
#include <gmock/gmock.h>
#include "services/recording/lookup/open_recordings.hpp"
#include "services/recording/replay/session_records.hpp"
#include "services/recording/running_recorder.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct RecordedSources : testing::Test {
    // The members are built before this body runs, so APPDATA already points to the temporary
    // folder. record() copies the keys that follow from these two settings into each manifest, so
    // both must be set before the first recording is written.
    RecordedSources() {
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("me");
    }
    ~RecordedSources() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }

    // A recording as its documents describe it, with samples and whatever else is named
    fs::path record(std::int64_t game_id, std::uint64_t started_at_ms, const char* changes = "{}",
                    std::initializer_list<std::string_view> files = {}) {
        // Folder name and sessionId are the same text, made from game and start time. Two
        // recordings of one match therefore need different start times, or the second would land
        // in the folder of the first.
        const std::string id = fmt::format("game_{}_{}{}", game_id, started_at_ms, session_suffix);
        fs::path recording = recording_raw_root().value() / id;
        const Json manifest = Json::object({{"sessionId", id},
                                            {"gameId", game_id},
                                            {"startedAtUnixMs", started_at_ms},
                                            {"accountKey", settings::current_account_key()},
                                            {"userScopeKey", settings::current_user_scope_key()},
                                            {"lifecycleStatus", "finished"}});
        // The changes go over a manifest that is complete and finished, so a test names only the
        // field it is about.
        replace_json(recording / session_files::manifest, changed(manifest, changes)).value();
        replace_json(recording / session_files::scene_index, parsed(R"({"scenes": []})")).value();
        append_line(recording / session_files::samples, "{}").value();
        for (const std::string_view file : files) append_line(recording / file, "{}").value();
        return recording;
    }
    // Gives -1, which is no game here, when there is no plan at all, so that a failed expectation
    // can be told from a plan without matches.
    static std::vector<std::int64_t> games(const std::optional<std::vector<ReminderSources>>& plan) {
        std::vector<std::int64_t> found;
        if (!plan) return {-1};
        for (const ReminderSources& sources : *plan) found.push_back(sources.game_id);
        return found;
    }

    test::TemporaryFolder folder;
    // Must stay below folder: members are built in the order of their declaration, and this one
    // needs the path.
    test::Variable data{"APPDATA", folder.path().string()};
};

TEST_F(RecordedSources, OfAMatchComeFromAllItsRecordings) {
    const auto files = {session_files::reminder_starts, session_files::minimap_track, session_files::decision_events};
    const fs::path first = record(7, 1000, "{}", files);
    const fs::path second = record(7, 2000, R"({"lifecycleStatus": "recording"})", files);
    const fs::path third = record(7, 3000, R"({"sessionId": null})", files);
    const auto found = reminder_sources_for_game(match_of_current_player(7), recording_root_directories());
    EXPECT_THAT(found.live_client_sample_paths,
                testing::UnorderedElementsAre(first / session_files::samples, second / session_files::samples,
                                              third / session_files::samples));
    // The second recording still says it is being written and the third has a null sessionId.
    // Samples and decision events are taken from all three regardless, while a single recording
    // supplies the reminder starts and a single minimap track is left.
    EXPECT_THAT(found.runtime_decision_event_paths, SizeIs(3));
    EXPECT_THAT(found.review_reminder_starts,
                ElementsAre(std::pair(first / session_files::reminder_starts, first.filename().string())));
    EXPECT_THAT(found.minimap_tracks, SizeIs(1));
    EXPECT_FALSE(found.all_sessions_finished);
}

TEST_F(RecordedSources, AreIncompleteWhileTheRestOfTheMatchIsBeingWritten) {
    record(7, 1000);
    const fs::path rest = record(7, 2000), other = record(8, 3000);
    const auto is_complete = [] {
        return reminder_sources_for_game(match_of_current_player(7), recording_root_directories())
            .all_sessions_finished;
    };
    // Stays open to the end of the test, so the last check also shows that an open recording of
    // match 8 does not hold up match 7.
    const OpenRecording next_match(other);
    {
        // Both manifests of match 7 say finished. It is this object that makes the answer
        // incomplete, and only until the inner block destroys it.
        const OpenRecording open(rest);
        EXPECT_FALSE(is_complete());
    }
    EXPECT_TRUE(is_complete());
}

TEST_F(RecordedSources, AreAwaitedOnlyWhereTheyMayStillCome) {
    const auto was_not_recorded = [](std::int64_t game_id) {
        return reminder_sources_for_game(match_of_current_player(game_id), recording_root_directories())
            .was_not_recorded;
    };
    record(7, 1000);
    EXPECT_FALSE(was_not_recorded(7));
    EXPECT_TRUE(was_not_recorded(8));
    // A recording that is bound to no account yet cannot be ruled out, so match 9 is not reported
    // as unrecorded although the account key differs from the player's.
    record(9, 2000, R"({"accountKey": "riot:unbound"})");
    EXPECT_FALSE(was_not_recorded(9)) << "the official record may tell whose it is";
    // The folder and its finished manifest remain, but without samples they do not count as a
    // recording.
    fs::remove(record(10, 3000) / session_files::samples);
    EXPECT_TRUE(was_not_recorded(10)) << "the disk was full";
    const OpenRecording running(record(11, 4000));
    EXPECT_FALSE(was_not_recorded(11));
}

TEST_F(RecordedSources, OfAReviewAreTheMatchAndThoseBeforeIt) {
    for (std::int64_t game_id = 1; game_id <= 7; ++game_id) record(game_id, 1000 * std::uint64_t(game_id));
    record(8, 7000);
    record(9, 8000);
    record(9, 20'000);  // the same match, recorded in two parts
    record(10, 9000);
    record(11, 8500, R"({"accountKey": "riot:other"})");
    // The match itself comes first, then the five before it. Match 9 counts from its first part at
    // 8000, so match 10 at 9000 is not before it; with 20'000 it would be. Matches 7 and 8 both
    // started at 7000, and the higher id goes first. Match 11 belongs to another account.
    EXPECT_THAT(games(review_reminder_source_plan(match_of_current_player(9))), ElementsAre(9, 8, 7, 6, 5, 4));
    EXPECT_THAT(games(review_reminder_source_plan(match_of_current_player(12))), ElementsAre(12));
    // Here the latest part decides: match 9 leads with 20'000, ahead of match 10 with 9000. The
    // list ends after five matches, with 6.
    EXPECT_THAT(games(recent_game_reminder_sources(match_of_current_player(0))), ElementsAre(9, 10, 8, 7, 6));

    // Taken while the settings are still in place, so that each entry below differs from a valid
    // match in one field only: the game, the account or the user scope.
    const RecordedMatch own = match_of_current_player(9);
    const RecordedMatch others[] = {
        {0, own.account, own.user_scope}, {9, "riot:other", own.user_scope}, {9, own.account, "tarnivel:mia"}};
    for (const RecordedMatch& other : others) EXPECT_FALSE(review_reminder_source_plan(other));
    settings::set_current_user_scope("");
    EXPECT_FALSE(review_reminder_source_plan(match_of_current_player(9))) << "a guest";
    settings::set_current_user_scope("lena");
    settings::set_current_account_puuid("");
    EXPECT_FALSE(recent_game_reminder_sources(match_of_current_player(9))) << "nobody plays";
}

// Index entries of one match, each with a file of records
struct RecordsOfAMatch : testing::Test {
    // Writes the lines to records.jsonl and names that file in the entry under the given key. The
    // scene index is named but never written; its path is there to tell which folder belongs to
    // the session.
    void add(const char* session, std::string_view key, const std::vector<const char*>& lines,
             const char* more = "{}") {
        const fs::path recording = folder.path() / session;
        Json entry = changed(parsed(more), "{}");
        entry.set("sessionId", session);
        entry.set("sceneIndexPath", (recording / session_files::scene_index).string());
        entry.set(key, (recording / "records.jsonl").string());
        for (const char* line : lines) append_line(recording / "records.jsonl", line).value();
        entries.push_back(std::move(entry));
    }
    // Gives the event ids in the order in which the records come back, so the tests can check
    // choice and order at once.
    std::vector<std::string> found(const WantedRecords& wanted) const {
        std::vector<std::string> names;
        for (const Json& record : recording_session_sources(entries, wanted))
            names.emplace_back(text_of(record["eventId"]));
        return names;
    }

    test::TemporaryFolder folder;
    std::vector<Json> entries;
};

TEST_F(RecordsOfAMatch, AreItsOwnEachOnceAndInOrder) {
    constexpr std::string_view key = "runtimeDecisionEventsPath";
    add("s1", key,
        {"{", R"({"eventId": "other game", "gameId": 8})", R"({"eventId": "no game", "gameId": null})",
         R"({"eventId": "other session", "gameId": 7, "recordingSessionId": "s2"})",
         R"({"eventId": "other account", "accountKey": "riot:other"})",
         R"({"eventId": "c", "gameId": 7, "gameTimeMs": 3000, "schemaVersion": "x"})",
         R"({"eventId": "a", "game_id": "7", "gameTime": 1.0004})"},
        R"({"accountKey": "riot:me"})");
    add("s2", key,
        {R"({"eventId": "c", "gameId": 7, "gameTimeMs": 9000})",
         R"({"eventId": "b", "gameId": 7, "gameTimeMs": 2000, "schemaVersion": "x"})",
         R"({"eventId": "no game either", "gameId": null})"},
        R"({"sessionMode": "recording"})");
    // A record without a time comes before those with one, and c, which both sessions hold,
    // appears once. A record without a game is accepted from s1 but not from s2, whose entry has
    // the sessionMode "recording". The number 7 and the text "7" both name the match, and the
    // broken first line does not stop the rest.
    EXPECT_THAT(found({.key = key, .game_id = 7}), ElementsAre("no game", "a", "b", "c"));
    EXPECT_THAT(found({.key = key, .game_id = 7, .limit = 2}), ElementsAre("b", "c"));
    // Only the c of s1 carries schema x, so the copy in s2 must not push it out.
    EXPECT_THAT(found({.key = key, .game_id = 7, .schemas = {{"x"}}}), ElementsAre("b", "c"));
    EXPECT_THAT(found({.key = key, .game_id = 7, .schemas = {{"y"}}}), IsEmpty());

    entries[0].erase(key);
    fs::rename(folder.path() / "s1/records.jsonl", folder.path() / "s1" / session_files::decision_events);
    // With the key gone, the file is found by its usual name beside the scene index. The one
    // record given is a, the last line of that file, although c has a later time; the limit is
    // therefore not simply a choice of the latest.
    EXPECT_THAT(found({.key = key, .game_id = 7, .limit = 1}), ElementsAre("a")) << "where it usually lies";
    entries[1].set(key, (folder.path() / "s1" / session_files::decision_events).string());
    // The three are "no game", a and c. If s2 were allowed to read the file of s1, "other
    // session", which is bound to s2, would be a fourth.
    EXPECT_THAT(found({.key = key, .game_id = 7, .limit = 9}), SizeIs(3)) << "nothing outside its own folder";
}

// An empty note_id is passed over for id. Without either, trigger, time and text are joined, a
// missing part staying empty while a null time is written as null. A note with none of them has no
// key.
TEST(CoachNotes, AreToldApartByWhatTheyHold) {
    const std::pair<const char*, std::optional<std::string>> cases[] = {
        {R"({"note_id": "", "id": "note-7"})", "id:note-7"},
        {R"({"gameTime": 12.5})", "fallback:|12.5|"},
        {R"({"trigger": "x", "time": null, "text": "y"})", "fallback:x|null|y"},
        {"{}", {}}};
    for (const auto& [note, key] : cases) EXPECT_EQ(coach_note_dedup_key(parsed(note)), key) << note;
}

}
}
