/*
 * Checks what is accepted as a frame of minimap candidates and how such frames end up in a
 * recording's file, one JSON line each. An answer from the source first goes through
 * follow_source(), which decides whether its numbering continues what was read before, and only
 * then to take(), which appends the new frames and moves the cursor. The writer keeps its file
 * under a byte limit by thinning it out, and stops when the file is no longer as it left it. The
 * tests read the file back instead of asking the writer what it wrote.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "services/recording/minimap/candidate_frame.hpp"
#include "services/recording/minimap/candidate_writer.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A valid frame that the tests spoil one field at a time. Only the sequence differs between calls.
Json frame(std::uint64_t sequence) {
    return changed(parsed(R"({"schemaVersion": "minimap_candidate_frame_v1", "sourceFrameId": 1,
        "capturedAtMs": 5000, "minimapBox": [0, 0, 100, 100], "cameraBox": null, "selfHealthBox": null,
        "candidates": [[1, 2, 3, 4, 0, 0.5, 0.05, true, 4096, false]], "extractMs": 3.5, "contextGameTime": 60,
        "contextObservedAtMs": 5000, "sourceGeneration": 1, "observationSeq": 1})"),
                   Json::object({{"sequence", sequence}}).to_text());
}

TEST(MinimapCandidateFrame, MustBeWholeAndOfItsTime) {
    const auto fits = [](std::string_view pointer, Json value) {
        // With both times at 5000, capture times from 5000 to 6000 pass, while 4999 and 6001 are
        // refused.
        return check_minimap_candidate_frame(changed_at(frame(1), pointer, std::move(value)), 5000, 5000);
    };
    // A camera box may reach outside the picture and have fractions, and a frame in which no
    // candidate was found is still a whole frame.
    const std::pair<std::string_view, Json> good[] = {
        {"/capturedAtMs", 6000}, {"/cameraBox", parsed("[-5, 0, 1.5, 2]")}, {"/candidates", Json::array()}};
    for (const auto& [pointer, value] : good) EXPECT_TRUE(fits(pointer, value)) << pointer;
    // Many of these lie just past a limit: 2001 candidates, 10'001 ms, or 0.04 where the base
    // frame's 0.05 passes. Others are wrong in form, such as an unknown key, a box without width,
    // a box of three numbers, or a 1 in place of a boolean.
    const std::pair<std::string_view, Json> bad[] = {{"/more", 1},
                                                     {"/observationSeq", Json()},
                                                     {"/schemaVersion", "v2"},
                                                     {"/capturedAtMs", 4999},
                                                     {"/capturedAtMs", 6001},
                                                     {"/contextObservedAtMs", 6001},
                                                     {"/extractMs", 10'001},
                                                     {"/contextGameTime", -1},
                                                     {"/minimapBox", parsed("[10, 10, 10, 20]")},
                                                     {"/minimapBox", parsed("[0, 0, 1]")},
                                                     {"/cameraBox", parsed("[0, 0, 100001, 1]")},
                                                     {"/candidates", Json::Items(2001, frame(1)["candidates"][0])},
                                                     {"/candidates/0/0", -1},
                                                     {"/candidates/0/4", 4097},
                                                     {"/candidates/0/6", 0.04},
                                                     {"/candidates/0/9", 1}};
    for (const auto& [pointer, value] : bad) EXPECT_FALSE(fits(pointer, value)) << pointer << value.to_text();
    // The camera and health boxes are null in the base frame and may be, but without the minimap's
    // own box the frame is refused.
    Json no_map = frame(1);
    no_map.set("minimapBox", {});
    EXPECT_FALSE(check_minimap_candidate_frame(no_map, 5000, 5000));
}

struct CandidateWriter : testing::Test {
    Json answer(std::uint64_t epoch, std::uint64_t latest, std::initializer_list<std::uint64_t> sequences) const {
        Json frames = Json::array();
        for (const std::uint64_t sequence : sequences) frames.push(frame(sequence));
        return Json::object({{"sourceInstanceId", std::string(32, 'a')},
                             {"bufferEpoch", epoch},
                             {"latestSequence", latest},
                             {"frames", std::move(frames)}});
    }
    // False means that the answer was dropped because the source's numbering didn't continue, and
    // nothing of it was written.
    bool take(std::uint64_t epoch, std::uint64_t latest, std::initializer_list<std::uint64_t> sequences) {
        if (!writer.follow_source(answer(epoch, latest, sequences))) return false;
        writer.take(answer(epoch, latest, sequences), 5000, 5000);
        return true;
    }
    // "recordingIndex:sequence@sourceEpoch" of each line
    std::vector<std::string> kept() const {
        std::vector<std::string> found;
        const std::string text = read_file(file).value_or("");
        // Lines that aren't JSON objects are left out, among them the empty piece after the last
        // line break.
        for (std::string_view line : split(text, '\n'))
            if (const Json record = parse_json(line).value_or(Json()); record.is_object())
                found.push_back(fmt::format("{}:{}@{}", *record["recordingIndex"].as_u64(),
                                            *record["sequence"].as_u64(), *record["sourceEpoch"].as_u64()));
        return found;
    }

    test::TemporaryFolder folder;
    const fs::path file = folder.path() / "minimap_candidates_v1.jsonl";
    MinimapCandidateWriter writer{"a", folder.path(), 4000};
};

TEST_F(CandidateWriter, TakesEachFrameOnce) {
    // 3 comes after 5 and is too old, and 7 is above the latest number that the answer itself
    // names, so only 5 and 6 are kept. 7 is taken by the next answer, which names it as latest.
    EXPECT_TRUE(take(1, 6, {5, 3, 6, 7}));
    EXPECT_THAT(kept(), ElementsAre("1:5@1", "2:6@1"));
    EXPECT_EQ(writer.cursor(), 6u);
    EXPECT_TRUE(take(1, 7, {6, 7}));
    EXPECT_FALSE(take(2, 2, {1, 2})) << "numbered anew: asked for again from the first";
    EXPECT_TRUE(take(2, 2, {1, 2}));
    EXPECT_FALSE(take(2, 1, {1})) << "the numbers went back";
    EXPECT_FALSE(writer.follow_source(Json::object({{"sourceInstanceId", "a"}, {"bufferEpoch", 1}})));
    EXPECT_THAT(kept(), ElementsAre("1:5@1", "2:6@1", "3:7@1", "4:1@2", "5:2@2"));
}

TEST_F(CandidateWriter, ThinsOutWhatDoesNotFit) {
    // 22 frames exceed the 4000 bytes, and every fourth remains, from 1 to 21. The index still
    // counts the frames that were dropped, so gaps in it show the thinning.
    for (std::uint64_t i = 1; i <= 22; ++i) ASSERT_TRUE(writer.append(frame(i), 0));
    EXPECT_LE(fs::file_size(file), 4000u);
    EXPECT_THAT(kept(), ElementsAre("1:1@0", "5:5@0", "9:9@0", "13:13@0", "17:17@0", "21:21@0"));
    // 25 would be next in the step of four, but its line alone is longer than the whole limit. It
    // is dropped without an error and without thinning out the six lines already there.
    for (std::uint64_t i = 23; i <= 25; ++i)
        EXPECT_TRUE(writer.append(changed_at(frame(i), "/schemaVersion", std::string(4000, 'a')), 0)) << "never fits";
    EXPECT_THAT(kept(), testing::SizeIs(6));
}

TEST_F(CandidateWriter, WritesOnlyOnItsOwnFile) {
    const auto cause = [&] {
        const auto written = writer.append(frame(1), 0);
        return written ? "" : written.error().cause();
    };
    // Before its first write the writer expects no file at all, so it won't append to one that
    // somebody else made.
    append_line(file, "another's").value();
    EXPECT_EQ(cause(), "already_exists");
    EXPECT_TRUE(take(1, 2, {1, 2}));
    // take() reports no failure here, but the cursor moves only past frames that were written.
    EXPECT_EQ(writer.cursor(), 0u) << "they are asked for again";
    fs::remove(file);
    EXPECT_EQ(cause(), "");
    // Once it has written, the writer notices a line that isn't its own. Removing the file doesn't
    // help either, as a missing file also counts as changed and isn't started anew.
    append_line(file, "another's").value();
    EXPECT_EQ(cause(), "candidate_file_changed");
    fs::remove(file);
    EXPECT_EQ(cause(), "candidate_file_changed");
}

}
}
