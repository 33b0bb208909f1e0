/*
 * Checks how questions about a recorded match are answered from its files, and how honestly the
 * answers tell what is missing. Research writes recordings for one player and sends each question
 * through ask(), which uses remembered indexes, so a second question in a test meets the index
 * built for the first. The tests follow times, gaps, altered files and unusable lines into the
 * evidence, coverage and unknowns of the answer. Coverage and projection are also tested alone, on
 * hand-made records. OfficialTimeline does the same for the official record, which is accepted
 * only when the player is identified beyond doubt.
 */
#include <gmock/gmock.h>
#include <set>
#include "base/core/hashing.hpp"
#include "services/recording/history/minute_buckets.hpp"
#include "services/recording/research/coverage.hpp"
#include "services/recording/research/official_timeline.hpp"
#include "services/recording/research/record_indexes.hpp"
#include "services/recording/research/record_projection.hpp"
#include "services/recording/research/review_evidence.hpp"
#include "services/settings/account_identity.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"
#include "support/recording/written_recording.hpp"

namespace tarnivel::recording {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct Research : testing::Test {
    Research() {
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("p-1");
        // Read only after both settings are in place, since the keys follow from them. The
        // recordings are written for this owner, and the questions are asked in its name.
        owner = {settings::current_account_key(), settings::current_user_scope_key()};
    }
    ~Research() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
        // The indexes outlive a single question, so they are dropped here to keep one test from
        // answering out of the files of another.
        forget_record_indexes();
    }
    // Start and end are milliseconds of game time, and both ends belong to the window.
    ResearchRequest request(const char* kind, std::uint64_t start, std::uint64_t end) const {
        return {.game_id = 7001,
                .told_game_id = 7001,
                .account = owner.account,
                .query = {.id = "q", .kind = kind, .start_ms = start, .end_ms = end}};
    }
    // The list of sessions is made anew for each question, so recordings added or cleared in
    // between are taken into account.
    Result<Json> ask(const ResearchRequest& asked) {
        std::vector<RecordedSession> sessions;
        for (const auto& recording : recordings) sessions.push_back({recording.folder, recording.manifest});
        return query_recorded_evidence(Scope(), sessions, asked, remembered_record_indexes(scope, asked));
    }

    test::TemporaryFolder folder;
    const Scope scope;
    test::WrittenRecording::Owner owner;
    std::vector<test::WrittenRecording> recordings;
};

TEST_F(Research, ADecisionStandsAtItsTime) {
    auto& recording = recordings.emplace_back(folder.path(), "game_7001", 7001, owner);
    for (const int time : {12'000, 601'000, 754'250})
        recording.add(session_files::decision_events, Json::object({{"schemaVersion", "runtime_decision_event_v1"},
                                                                    {"eventId", fmt::format("e{}", time)},
                                                                    {"gameTime", time}}));
    const Json answer = ask(request("events", 590'000, 610'000)).value();
    ASSERT_THAT(answer["evidence"].items(), SizeIs(1));
    // The gameTime of a decision event is read as milliseconds here, so 601'000 stays as it is and
    // is the only one of the three in the window.
    EXPECT_EQ(answer["evidence"][0]["game_time_ms"], Json(601'000));
    EXPECT_EQ(answer["status"], Json("available"));
    EXPECT_EQ(answer["coverage"]["sources"][0]["intervals"][0]["start_ms"], Json(601'000));
}

TEST_F(Research, AnOverviewJoinsWhatARestartHasParted) {
    auto& first = recordings.emplace_back(folder.path(), "game_7001_telemetry_1", 7001, owner);
    for (int time = 540; time <= 640; time += 4) first.add_sample(time);
    // Adding to the vector may move its elements, so first must not be used from here on.
    auto& second = recordings.emplace_back(folder.path(), "game_7001_telemetry_2", 7001, owner, 2000);
    for (int time = 655; time <= 719; time += 4) second.add_sample(time);
    Json answer = ask(request("overview", 540'000, 719'000)).value();
    // The window starts at 540'000, so entry 1 is the minute from 600'000. It holds 11 samples of
    // the first recording, 600 to 640 in steps of 4, and those at 655 and 659 of the second, 13 in
    // all. The gap runs from the last sample before the restart to the first one after it.
    const Json& minute = answer["evidence"][1]["data"];
    EXPECT_EQ(minute["start_ms"], Json(600'000));
    EXPECT_EQ(minute["source_counts"]["live_client_sample"], Json(13));
    EXPECT_EQ(minute["coverage_status"], Json("partial"));
    EXPECT_EQ(minute["missing_intervals"], parsed(R"([{"start_ms": 640000, "end_ms": 655000}])"));

    apply_overview_minute_buckets(answer);
    // The window touches three minutes, those from 540'000, 600'000 and 660'000, the last of them
    // cut short at 719'000.
    EXPECT_THAT(std::as_const(answer)["evidence"].items(), SizeIs(3));
    EXPECT_EQ(std::as_const(answer)["coverage"]["observed_end_ms"], Json(719'000));
    EXPECT_THAT(std::as_const(answer)["unknowns"].items(), Contains(Json("live_client_sample:coverage_gaps")));
}

TEST_F(Research, WhatTheTasksCountAfterTheLastSampleIsNoGapYet) {
    auto& recording = recordings.emplace_back(folder.path(), "game_7001", 7001, owner);
    for (int time = 600; time <= 640; time += 4) recording.add_sample(time);
    // The last sample stands at 640'000. An event 6 seconds later is still within the usual
    // distance between samples, while 7 seconds is a gap. The long empty stretches before the
    // first sample and after the last event are not held against the recording.
    for (const auto& [counted_at, has_gaps] : {std::pair(646'000, false), {647'000, true}}) {
        recording.add(session_files::decision_events,
                      Json::object({{"schemaVersion", "runtime_decision_event_v1"}, {"gameTime", counted_at}}));
        Json answer = ask(request("overview", 0, 1'800'000)).value();
        apply_overview_minute_buckets(answer);
        EXPECT_EQ(std::as_const(answer)["coverage"]["observed_end_ms"], Json(counted_at));
        // Comparing the count with a bool asks for exactly none or exactly one, so a repeated
        // entry would fail too.
        EXPECT_EQ(std::ranges::count(std::as_const(answer)["unknowns"].items(), "live_client_sample:coverage_gaps"),
                  has_gaps);
    }
}

TEST_F(Research, ALineThatChangedProvesNothing) {
    auto& recording = recordings.emplace_back(folder.path(), "game_7001", 7001, owner);
    for (int i = 0; i < 400; ++i)
        recording.add(session_files::coach_notes,
                      Json::object({{"gameTimeMs", i * 1000}, {"text", "Ward the river before the dragon appears"}}));
    const auto asked = request("coach_notes", 190'000, 210'000);
    // 190 to 210 seconds with one note each second, both ends included, makes 21. This question
    // also builds the index that the altered file is later held against.
    ASSERT_THAT(ask(asked).value()["evidence"].items(), SizeIs(21));

    const fs::path notes = recording.folder / session_files::coach_notes;
    // Kept so that the time can be put back after the change. With one letter replaced by another
    // the size is the same as well, so only the content can give the change away.
    const auto written = fs::last_write_time(notes);
    std::string text = read_file(notes).value();
    ASSERT_GT(text.size(), 20'000u);
    text[text.find("Ward", text.find("200000"))] = 'w';
    replace_file(notes, text).value();
    fs::last_write_time(notes, written);
    EXPECT_EQ(ask(asked).error().cause(), "source_changed_after_index");
    // The check concerns the lines that an answer needs, so notes 0 to 5 are still given from the
    // same file.
    EXPECT_THAT(ask(request("coach_notes", 0, 5000)).value()["evidence"].items(), SizeIs(6)) << "others stand";

    recording.add(session_files::coach_notes, Json::object({{"gameTimeMs", 1}}));
    EXPECT_TRUE(ask(asked)) << "a file that has grown is indexed anew";
}

TEST_F(Research, WhatCannotBeUsedIsTold) {
    auto& recording = recordings.emplace_back(folder.path(), "game_7001", 7001, owner);
    const fs::path notes = recording.folder / session_files::coach_notes;
    recording.add(session_files::coach_notes, Json::object({{"gameTimeMs", 5000}, {"title", "a"}}));
    std::string text = read_file(notes).value();
    // Around the two good notes stand one line for each way to fail: broken text, a line of 3 MiB,
    // a record of another game and one without a time. The first note follows a byte order mark
    // and the last has no line end, and both must still be read.
    text = "\xEF\xBB\xBF" + text + "broken\n" + std::string(3 << 20, ' ') + "\n" + R"({"gameId": 8, "gameTimeMs": 1})" +
           "\n{}\n" + R"({"gameTime": "6.5", "title": "b"})";
    replace_file(notes, text).value();
    // The text "6.5" is read as seconds and becomes 6500, just on the end of the window.
    const Json answer = ask(request("coach_notes", 5000, 6500)).value();
    EXPECT_THAT(answer["evidence"].items(), SizeIs(2));
    EXPECT_EQ(answer["status"], Json("partial"));
    EXPECT_EQ(answer["coverage"]["reason_counts"],
              parsed(R"({"coach_note:oversized_records": 1, "coach_note:parse_errors": 1,
                         "coach_note:rejected_identity_records": 1, "coach_note:time_missing": 1})"));
    // The notes are 1.5 seconds apart and would otherwise form one interval. The unusable lines
    // between them could have held anything, so the intervals stay separate.
    EXPECT_THAT(answer["coverage"]["sources"][0]["intervals"].items(), SizeIs(2)) << "nobody knows what stood between";

    ResearchRequest one = request("coach_notes", 0, 9000);
    one.query.limit = 1;
    const Json limited = ask(one).value();
    EXPECT_EQ(limited["coverage"]["truncated"], Json(true));
    EXPECT_THAT(limited["unknowns"].items(), Contains(Json("query_limit_reached_narrow_time_range")));

    // The session is there but has no file of decision events. After the clear below there is no
    // session either, and the reason given is a different one.
    EXPECT_THAT(ask(request("events", 0, 1)).value()["unknowns"].items(),
                Contains(Json("runtime_decision_event:source_missing")));
    recordings.clear();
    EXPECT_EQ(ask(request("events", 0, 1)).value()["coverage"]["reason_counts"],
              parsed(R"({"runtime_decision_event:session_missing_or_unbound": 1})"));
}

TEST(ResearchCoverage, KnowsWhatLiesBetweenSamples) {
    const auto entries = [](std::initializer_list<std::pair<std::uint64_t, const char*>> times) {
        std::vector<IndexedRecord> found;
        for (const auto& [time, segment] : times) found.push_back({.time_ms = time, .segment = segment});
        return found;
    };
    const auto spans = [](const Json& intervals) {
        std::vector<std::pair<std::uint64_t, std::uint64_t>> found;
        for (const Json& each : intervals.items())
            found.emplace_back(each["start_ms"].as_u64().value(), each["end_ms"].as_u64().value());
        return found;
    };
    using Spans = std::vector<std::pair<std::uint64_t, std::uint64_t>>;
    const auto samples = entries({{1000, "a"}, {6000, "a"}, {13'000, "a"}, {15'000, "b"}});
    const SampledCoverage coverage = sampled_state_coverage(samples, {0, 20'000});
    // 1000 and 6000 are close enough to be joined, 6000 and 13'000 are not. 13'000 and 15'000 are
    // only 2 seconds apart but belong to different segments, so the time between them counts as
    // missing. A sample with no neighbour covers just its own instant.
    EXPECT_EQ(spans(coverage.covered), (Spans{{1000, 6000}, {13'000, 13'000}, {15'000, 15'000}}));
    EXPECT_EQ(spans(coverage.missing), (Spans{{0, 1000}, {6000, 13'000}, {13'000, 15'000}, {15'000, 20'000}}));
    // A window without length can have nothing missing, even with no samples at all.
    EXPECT_EQ(spans(sampled_state_coverage({}, {5, 5}).missing), Spans());
    // Events 6000 ms apart are still joined, and 6001 ms is too far.
    EXPECT_EQ(spans(event_coverage(entries({{10'000, "a"}, {16'000, "a"}, {22'001, "a"}}))),
              (Spans{{10'000, 16'000}, {22'001, 22'001}}));
}

TEST(ResearchProjection, TellsNothingOfAnybody) {
    // Unknown fields such as debug are dropped, and so are names and account keys at any depth and
    // in any spelling shown here. Texts that are file paths become null, and the recorded
    // claim_policy gives way to a fixed one, so a note can never claim that the reminder was
    // followed. The source is picked by its place, so this test depends on the order of
    // research_sources.
    const Json note =
        project_research_record(parsed(R"({"title": "ok", "debug": 1, "claim_policy": "followed", "text": "/home/me/x",
                   "reason": {"riotIdGameName": "A", "riot_id": "A", "score": 1, "Account_Key": 2, "file": "C:\\x"}})"),
                                research_sources[2], 5, 1);
    EXPECT_EQ(note, parsed(R"({"title": "ok", "claim_policy": "reminder_is_not_seen_or_followed", "text": null,
                               "reason": {"score": 1, "file": null}})"));
}

// The official record of one match, its numbers as the match history service writes them
struct OfficialTimeline : Research {
    Json match = parsed(R"({"gameId": 7001, "participants": [{"participantId": 3, "puuid": "p-1", "championId": 103},
                                                             {"participantId": 4, "puuid": "p-2"}]})");
    // The state is filed under participant "3", the one that the match gives to the current player
    // p-1.
    static Json frame(double time, const char* state) {
        return Json::object({{"timestamp", time}, {"participantFrames", Json::object({{"3", parsed(state)}})}});
    }
    // Returns the cause of the refusal, or an empty text on success. A timeline without frames is
    // no error by itself, so what is refused here is the match.
    std::string failure(const Json& changed) const {
        const auto found =
            official_timeline_evidence(request("state_window", 0, 1), changed, parsed(R"({"frames": []})"));
        return found ? "" : std::string(found.error().cause());
    }
};

TEST_F(OfficialTimeline, GivesThePlayersStates) {
    const Json timeline = Json::object(
        {{"info",
          Json::object({{"frames", Json::array({frame(60'000.0, R"({"currentGold": 500.0, "level": 3,
              "participantId": 3, "championStats": {"health": 1500, "healthMax": 1200}, "position": {"x": 16001, "y": 1}})"),
                                                frame(120'000.0, R"({"xp": 100})"), frame(120'000.0, R"({"xp": 101})"),
                                                frame(180'000.0, R"({"totalGold": 1000001})"),
                                                frame(999'000.0, R"({"xp": 1})")})}})}});
    // Only the first frame gives a state. The two at 120'000 disagree about xp, so neither is used
    // and they count as one conflict. The gold of 1000001 is not accepted, which leaves the frame
    // at 180'000 without a field, and the last one lies outside the window.
    const auto evidence = official_timeline_evidence(request("state_window", 0, 180'000), match, timeline).value();
    ASSERT_THAT(evidence.items, SizeIs(1));
    // Whole numbers written as 500.0 come out as integers. Health above its maximum and a position
    // with x 16001 are left out without spoiling the rest, and the champion comes from the match,
    // since the frame does not name it.
    EXPECT_EQ(evidence.items[0]["data"]["value"],
              parsed(R"({"current_gold": 500, "level": 3, "participant_id": 3, "champion_id": 103,
                  "epistemic_scope": "official_postgame", "coverage_semantics": "sparse_participant_state_only"})"));
    EXPECT_EQ(evidence.reason_counts,
              parsed(R"({"outside_window": 1, "same_time_conflict": 1, "state_fields_missing": 1})"));
}

TEST_F(OfficialTimeline, IsRefusedWhenThePlayerIsNotSure) {
    // Each case changes one place of a valid match. A player who is found twice and one who is not
    // found at all both count as ambiguous, and so does a second list of identities that
    // contradicts the first.
    const std::tuple<const char*, Json, const char*> cases[] = {
        {"/gameId", 5, "official_timeline:game_mismatch"},
        {"/participants", nullptr, "official_timeline:participant_identity_missing"},
        {"/participants/1/puuid", "p-1", "official_timeline:participant_identity_ambiguous"},
        {"/participants/0/puuid", "x", "official_timeline:participant_identity_ambiguous"},
        {"/participants/0/participantId", 11, "official_timeline:participant_id_invalid"},
        {"/participantIdentities", parsed(R"([{"participantId": 3, "player": {"puuid": "x"}}])"),
         "official_timeline:participant_identity_ambiguous"}};
    for (const auto& [place, value, expected] : cases)
        EXPECT_EQ(failure(changed_at(match, place, value)), expected) << place;
    // The unchanged match passes, so each refusal above is due to its one change.
    EXPECT_EQ(failure(match), "");
}

}
}
