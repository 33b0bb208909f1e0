/*
 * Checks how minimap frames become JSON lines and how those lines are read back as the track of a
 * match. The RecordedMinimap tests append lines to temporary session folders and build the result
 * anew from the files, so the files are all that links writing to reading. Frames and settlements
 * are made from one number, which keeps their times and ids in step, and a test then changes only
 * what it is about. The last group goes through a recorder instead, where the state of the
 * recording decides which frames reach the file.
 */
#include <gmock/gmock.h>
#include "services/recording/minimap/life_samples.hpp"
#include "services/recording/minimap/review_track.hpp"
#include "services/recording/minimap/track_lines.hpp"
#include "services/recording/minimap/track_writer.hpp"
#include "services/recording/running_recorder.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Shown = MinimapTrackFrame::Scope;

// One of many frames, 250 ms apart
MinimapTrackFrame frame(std::uint64_t number) {
    // Capture time and game time grow alike, so neighbouring numbers give frames without a break:
    // frame(5) is captured at 1'001'250 and lies at 1250 in the game. The number is also the
    // source_frame_id by which a later settlement refers to this frame.
    return {.game_id = 7001,
            .captured_at_ms = 1'000'000 + 250 * number,
            .game_time_ms = 250 * number,
            .source = "s",
            .generation = 1,
            .sequence = number,
            .bounds = sidecar::MinimapBox{0, 0, 100, 100},
            .scope = Shown::both_teams,
            .positions = {{"Ahri", 100, 200, 0.5}},
            .source_frame_id = number};
}
// A result for frame `number` that arrives with a later frame. It repeats that frame's capture
// time, and any recovery but "window_box" marks its position as estimated.
MinimapTrackFrame::Settlement settlement_of(std::uint64_t number, std::string champion = "Lux",
                                            std::string_view recovery = "window_box",
                                            std::string_view kind = "window_track") {
    return {.source_frame_id = number,
            .captured_at_ms = 1'000'000 + 250 * number,
            .lag_frames = 1,
            .positions = {{{std::move(champion), 300, 400, 0.7},
                           std::string(recovery),
                           std::string(kind),
                           recovery != "window_box"}}};
}

// The text is compared in full, so renaming a key, changing the order of keys or writing scope as
// anything but a number fails here. Lines already on disk have this form.
TEST(MinimapTrackLine, ComesBackAsItWas) {
    MinimapTrackFrame kept = frame(5);
    kept.blocked = {"Zed"};
    kept.settled = {settlement_of(4)};
    const std::string line = track_line(kept, "a:segment:1");
    EXPECT_EQ(line,
              R"({"segmentId":"a:segment:1","gameId":7001,"capturedAtMs":1001250,"gameTimeMs":1250,"source":"s",)"
              R"("generation":1,"sequence":5,"bounds":[0,0,100,100],"scope":1,"positions":[["Ahri",100,200,0.5]],)"
              R"("blocked":["Zed"],"sourceFrameId":5,"settled":[{"sourceFrameId":4,"capturedAtMs":1001000,)"
              R"("lagFrames":1,"positions":[{"champion":"Lux","x":300,"y":400,"confidence":0.7,)"
              R"("positionRecovery":"window_box","confidenceKind":"window_track","estimated":false}]}]})");
    const auto read = parse_track_line(line);
    ASSERT_TRUE(read);
    // Writing the parsed frame again and comparing the text covers all fields at once, the segment
    // id included.
    EXPECT_EQ(track_line(read->frame, read->segment_id), line);
    // Each change starts from the good line and spoils one value: a scope of 3, a coordinate of
    // 70'000, a null source, and a number given as text. The reader must refuse the whole line
    // rather than fill in a default.
    for (const auto& [pointer, value] : std::initializer_list<std::pair<std::string_view, Json>>{
             {"/scope", 3}, {"/positions/0/1", 70'000}, {"/source", Json()}, {"/settled/0/lagFrames", "1"}})
        EXPECT_FALSE(parse_track_line(changed_at(parsed(line), pointer, value).to_text())) << pointer;
}

TEST(MinimapTrackLine, SaysNothingImpossible) {
    EXPECT_TRUE(track_frame_valid(frame(1)));
    // Each entry breaks one rule of a frame that is valid otherwise. Bounds and scope depend on
    // each other, ten positions are the most, and sequence numbers start above 0.
    const std::pair<const char*, std::function<void(MinimapTrackFrame&)>> faults[] = {
        {"a place without a map", [](auto& f) { f.scope = Shown::none; }},
        {"a map without its place", [](auto& f) { f.bounds.reset(); }},
        {"eleven players", [](auto& f) { f.positions.resize(11, f.positions[0]); }},
        {"beyond the map", [](auto& f) { f.positions[0].x = 14'821; }},
        {"no confidence", [](auto& f) { f.positions[0].confidence = 0; }},
        {"no champion", [](auto& f) { f.blocked = {"Kai'Sa"}; }},
        {"no number", [](auto& f) { f.sequence = 0; }}};
    for (const auto& [name, make] : faults) {
        // A fresh frame for each fault, or an earlier fault would make the later ones pass
        // unnoticed.
        MinimapTrackFrame faulty = frame(1);
        make(faulty);
        EXPECT_FALSE(track_frame_valid(faulty)) << name;
    }
}

TEST(MinimapTrackSettlements, AreKeptOnce) {
    SettlementMemory memory;
    // Sends the settlement along with the frame after it and tells how many are left: 1 if it was
    // new, 0 if keep_new() took it out of the frame as a repeat.
    const auto kept = [&](std::uint64_t number) {
        MinimapTrackFrame next = frame(number + 1);
        next.settled = {settlement_of(number)};
        memory.keep_new(next);
        return next.settled.size();
    };
    EXPECT_EQ(kept(1), 1u);
    EXPECT_EQ(kept(1), 0u);
    // With these the memory holds 64 settlements, 1 to 64, so number 1 is still known on the next
    // line.
    for (std::uint64_t i = 2; i <= 64; ++i) EXPECT_EQ(kept(i), 1u);
    EXPECT_EQ(kept(1), 0u);
    // Number 65 pushes out number 1, although 1 was asked for just before. A repeat doesn't make
    // an entry younger; what counts is when it was first kept.
    EXPECT_EQ(kept(65), 1u);
    EXPECT_EQ(kept(1), 1u) << "64 newer ones have come since";
}

// Recordings of match 7001 with lines of the test's own
struct RecordedMinimap : testing::Test {
    // The line goes into the folder of session a whatever the segment says, which lets a test put
    // another session's segment there.
    void keep(const MinimapTrackFrame& next, std::string_view segment = "a:segment:1") {
        write("a", session_files::minimap_track, track_line(next, segment));
    }
    void write(const std::string& session, std::string_view file, std::string_view line) {
        append_line(folder.path() / session / file, line).value();
    }
    // No scene_index.json is ever written here. Its path only tells the reader which folder to
    // look in for the session's other files.
    Json entry(const std::string& session) const {
        return Json::object(
            {{"sessionId", session}, {"sceneIndexPath", (folder.path() / session / "scene_index.json").string()}});
    }
    Json track() const { return build_review_minimap_track(7001, std::vector{entry("a")}); }
    // The rows of the only segment: "time/run" and who was placed
    std::vector<std::string> rows() const {
        std::vector<std::string> found;
        const Json document = track();
        // Goes through every segment in order and puts nothing between them, so a run that starts
        // again at 0 is the only sign of a new segment. row[0] and row[2] must be numbers, as they
        // are dereferenced unchecked.
        for (const Json& segment : document["segments"].items())
            for (const Json& row : segment["frames"].items()) {
                std::string text = fmt::format("{}/{}", *row[0].as_u64(), *row[2].as_u64());
                for (const Json& position : row[3].items()) text += fmt::format(" {}", text_of(position[0]));
                found.push_back(std::move(text));
            }
        return found;
    }

    test::TemporaryFolder folder;
};

// The five lines after frame 2 leave no row and no break: a capture time equal to the last one,
// another match, broken JSON, another session's segment and segment 0. The rows that follow show
// when the run number goes up.
TEST_F(RecordedMinimap, IsOneTrackWithItsBreaks) {
    const auto altered = [&](std::uint64_t number, auto change) {
        MinimapTrackFrame next = frame(number);
        change(next);
        keep(next);
    };
    keep(frame(1));
    keep(frame(2));
    altered(3, [](auto& f) { f.captured_at_ms -= 250; });  // not later than the one before
    altered(3, [](auto& f) { f.game_id = 7002; });
    write("a", session_files::minimap_track, "{");
    keep(frame(3), "b:segment:1");
    keep(frame(3), "a:segment:0");
    // Game time 900 comes 400 ms after 500 while capture went on by 250 ms. This difference of 150
    // ms still belongs to run 0.
    altered(3, [](auto& f) { f.game_time_ms += 150; });
    // From 900 to 1301 the game goes on by 401 ms and capture again by 250 ms. One millisecond
    // more of difference is enough to begin run 1.
    altered(4, [](auto& f) { f.game_time_ms += 301; });
    // Frame 5 is left out, so capture jumps by 500 ms while the game goes from 1301 to 1500 only,
    // and run 2 begins.
    keep(frame(6));
    // This frame follows in time without a gap, yet the map is gone from it, which begins run 3.
    // It stays in the track as a row without names.
    altered(7, [](auto& f) { f.bounds.reset(), f.scope = Shown::none, f.positions.clear(); });
    EXPECT_THAT(rows(), ElementsAre("250/0 Ahri", "500/0 Ahri", "900/0 Ahri", "1301/1 Ahri", "1500/2 Ahri", "1750/3"));
}

TEST_F(RecordedMinimap, AnEndedSegmentStaysAsItIs) {
    // Frame 3 returns to segment 1 after segment 2 has begun, so it is dropped. Frame 4 then
    // follows frame 2 within segment 2, and the step from 500 to 1000 begins run 1 there.
    for (const auto& [number, segment] : {std::pair(1, 1), {2, 2}, {3, 1}, {4, 2}})
        keep(frame(static_cast<std::uint64_t>(number)), fmt::format("a:segment:{}", segment));
    const Json found = track();
    EXPECT_EQ(found["segments"].size(), 2u);
    EXPECT_THAT(rows(), ElementsAre("250/0 Ahri", "500/0 Ahri", "1000/1 Ahri"));
}

TEST_F(RecordedMinimap, IsCompletedByWhatTurnedOutLater) {
    keep(frame(1));
    keep(frame(2));
    MinimapTrackFrame third = frame(3);
    // Of the four, the first adds Lux to frame 2. The second comes too late for the same frame,
    // the third names a frame that was never written, and the last is an estimate: it is listed
    // under settled but doesn't change the row of frame 1.
    third.settled = {settlement_of(2), settlement_of(2, "Zed"), settlement_of(9),
                     settlement_of(1, "Lux", "fountain_inferred", "fountain_inference")};
    keep(third);
    EXPECT_THAT(rows(), ElementsAre("250/0 Ahri", "500/0 Ahri Lux", "750/0 Ahri"))
        << "once, for a frame that is there, and not by an estimate";
    const Json settled = track()["segments"][0]["settled"];
    EXPECT_EQ(settled.size(), 2u);
    // Settled entries are keyed by the game time of their frame as text, so frame 1 is found under
    // "250".
    EXPECT_EQ(settled["250"]["positions"][0]["estimated"], Json(true));

    for (std::uint64_t i = 4; i <= 18; ++i) keep(frame(i));
    MinimapTrackFrame late = frame(19);
    // Frame 3 lies 19 - 3 = 16 frames back and is still accepted, which brings the count from two
    // to three. Frame 2 is 17 back and has its settlement already, so it adds nothing.
    late.settled = {settlement_of(3), settlement_of(2, "Zed")};
    keep(late);
    EXPECT_EQ(track()["segments"][0]["settled"].size(), 3u) << "the sixteenth before still counts";
}

TEST_F(RecordedMinimap, IsNoneWhereNobodyWasEverSeen) {
    EXPECT_EQ(track(), Json());
    MinimapTrackFrame blind = frame(1);
    blind.scope = Shown::none;
    blind.positions.clear();
    keep(blind);
    // A file with a line in it isn't enough. The answer stays null until a frame that places
    // somebody is stored.
    EXPECT_EQ(track(), Json());
    keep(frame(2));
    EXPECT_EQ(track()["schemaVersion"], Json("review_minimap_track_v1"));
    const fs::path file = folder.path() / "a" / session_files::minimap_track;
    // This is 24 MiB exactly, the largest size that is still read. Growing the file appends zero
    // bytes behind the good lines, and these don't spoil what stands before them. One byte more
    // and the whole file is ignored.
    fs::resize_file(file, 25'165'824);
    EXPECT_NE(track(), Json());
    fs::resize_file(file, 25'165'825);
    EXPECT_EQ(track(), Json());
}

TEST_F(RecordedMinimap, TellsWhoWasDeadWhen) {
    // Writes a sound sample with `changes` laid over it, so a case only has to name the fields in
    // which it differs.
    const auto line = [&](const std::string& session, int time_ms, int observed_ms, std::string_view changes = "{}") {
        Json sample = Json::object({{"gameId", 7001},
                                    {"sessionId", session},
                                    {"segmentId", session + ":segment:+1"},
                                    {"timeMs", time_ms},
                                    {"observedAtMs", observed_ms},
                                    {"uncertaintyMs", 20},
                                    {"players", parsed(R"([["ahri", 100, true]])")}});
        write(session, session_files::life, changed(std::move(sample), changes).to_text());
    };
    line("a", 1000, 10);
    line("a", 5000, 20);
    // Left out because its observedAtMs is the same 20 as that of the sample before, although its
    // game time is later.
    line("a", 6000, 20);
    // Time 7000 and observation 30 would follow on well, so each of these is refused for its
    // changed field alone. Champion names must be in lower case here, unlike in the track.
    for (const char* fault :
         {R"({"gameId": 7002})", R"({"sessionId": "b"})", R"({"segmentId": "a:segment:0"})",
          R"({"segmentId": "a:segment:1x"})", R"({"uncertaintyMs": 1501})", R"({"players": [["Ahri", 100, true]]})",
          R"({"players": [["ahri", 300, true]]})", R"({"players": null})"})
        line("a", 7000, 30, fault);
    // Written last but expected between the two samples of session a, as the result is ordered by
    // game time across sessions.
    line("b", 3000, 5);
    std::vector<std::string> found;
    for (const LifeSample& sample : load_minimap_life_samples(7001, std::vector{entry("a"), entry("b"), Json()}))
        found.push_back(fmt::format("{} {} {}", sample.session_id, sample.life.time_ms, sample.life.players.size()));
    EXPECT_THAT(found, ElementsAre("a 1000 1", "b 3000 1", "a 5000 1"));
}

struct MinimapTrackWriter : RunningRecorder {
    // Takes the capture time from the test's clock, because frames captured before the recording
    // began are not stored.
    MinimapTrackFrame now(std::uint64_t number) {
        MinimapTrackFrame next = frame(number);
        next.captured_at_ms = clock.unix_ms_u64();
        return next;
    }
    Json track() {
        const Json entry = Json::object({{"sessionId", folders()[0].filename().string()},
                                         {"sceneIndexPath", (folders()[0] / "scene_index.json").string()}});
        return build_review_minimap_track(7001, std::vector{entry});
    }
};

TEST_F(MinimapTrackWriter, FillsTheRecordingOfTheMatch) {
    // The call succeeds without a recording, and it doesn't create a folder for the frame either.
    EXPECT_TRUE(append_minimap_track_frames(recorder(), std::vector{now(1)}));
    EXPECT_THAT(folders(), IsEmpty()) << "nothing is recorded yet";
    play_on(3);
    Queue<MinimapTrackFrame> frames;
    MinimapTrackFrame other = now(2), early = now(3);
    other.game_id = 7002;
    early.captured_at_ms = 5;
    for (MinimapTrackFrame next : {other, early, now(4)}) frames.offer(std::move(next));
    // Closed before the writer runs, so that it takes the three waiting frames and returns. With
    // an open queue this call would go on waiting for more.
    frames.close();
    run_minimap_track_writer(Scope(clock), recorder(), frames);
    const Json segments = track()["segments"];
    ASSERT_EQ(segments.size(), 1u);
    EXPECT_EQ(segments[0]["frames"].size(), 1u);
    // 1000 is 4 * 250, so the one row is now(4). The other match and the early capture were
    // dropped.
    EXPECT_EQ(segments[0]["frames"][0][0], Json(1000));

    end_match();
    // After the match the call still reports success, but the file keeps its single row.
    EXPECT_TRUE(append_minimap_track_frames(recorder(), std::vector{now(5)}));
    EXPECT_EQ(track()["segments"][0]["frames"].size(), 1u);
}

TEST_F(MinimapTrackWriter, LeavesOtherFilesAlone) {
    play_on(3);
    const fs::path file = folders()[0] / session_files::minimap_track, elsewhere = folder.write("other", "");
    // The link stands where the track file belongs. Nothing may be written through it, so its
    // target must stay empty.
    fs::create_symlink(elsewhere, file);
    EXPECT_TRUE(append_minimap_track_frames(recorder(), std::vector{now(1)}));
    EXPECT_EQ(fs::file_size(elsewhere), 0u);
    fs::remove(file);
    append_line(file, "").value();
    // A line for this frame is longer than the 100 bytes that are left, so it is dropped whole
    // instead of being cut off at the limit.
    fs::resize_file(file, largest_track_file - 100);
    EXPECT_TRUE(append_minimap_track_frames(recorder(), std::vector{now(1)}));
    EXPECT_EQ(fs::file_size(file), largest_track_file - 100) << "it is full";
    fs::remove(file);
    // A directory in the file's place can't be appended to, and even that is no error for the
    // caller.
    fs::create_directory(file);
    EXPECT_TRUE(append_minimap_track_frames(recorder(), std::vector{now(1)}));
}

}
}
