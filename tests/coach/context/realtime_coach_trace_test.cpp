/*
 * Runs the trace writers against a temporary folder and reads back what they put on disk: folder
 * names, manifests and lines of JSON. The fixture points APPDATA at that folder for the length of
 * each test, so debug() and the writers resolve to the same place and a test sees just its own
 * files. Client records arrive through observers, the other records through direct write calls
 * whose result tells success. Files ending in ndjson hold one record per line, while plans and
 * manifests are single documents.
 */
#include "coach/context/realtime_coach_trace.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/lcu/client_link.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {
namespace {

using testing::UnorderedElementsAre;

struct CoachTrace : testing::Test {
    fs::path debug() const { return app_data_dir().value() / "debug"; }
    // Directory iteration has no defined order, so callers with several names compare them with
    // UnorderedElementsAre.
    static std::vector<std::string> names_in(const fs::path& folder) {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
        return names;
    }
    static std::string text_of(const fs::path& path) { return read_file(path).value(); }

    // Must stay declared before roaming, whose initializer reads this path. Destruction runs in
    // reverse, so the variable goes before the folder does.
    test::TemporaryFolder folder;
    test::Variable roaming{"APPDATA", folder.path().string()};
};

TEST_F(CoachTrace, OneRunKeepsItsClientRecordsTogether) {
    lcu::ClientObservers observers;
    capture_client_records(observers);
    observers.raw_event.notify(Json::object({{"uri", "/a"}}));
    observers.raw_event.notify(Json::object({{"uri", "/b"}}));
    observers.sgp_response.notify(Json::object({{"kind", "ranked"}}));

    const auto sessions = names_in(debug() / "lcu_sgp_capture");
    // Three notifications over two observers must share one session folder. The assertion stops
    // the test here because front() on an empty vector is undefined.
    ASSERT_EQ(sessions.size(), 1u);
    EXPECT_TRUE(sessions.front().starts_with("session_"));
    const fs::path session = debug() / "lcu_sgp_capture" / sessions.front();
    EXPECT_EQ(text_of(session / "raw_lcu_events.ndjson"), "{\"uri\":\"/a\"}\n{\"uri\":\"/b\"}\n");
    EXPECT_EQ(text_of(session / "raw_sgp_responses.ndjson"), "{\"kind\":\"ranked\"}\n");
    const Json manifest = read_json(session / "lcu_sgp_capture_manifest_v1.json").value();
    EXPECT_EQ(manifest["schema_version"], "lcu_sgp_capture_manifest_v1");
    EXPECT_EQ(manifest["files"]["rawLcuEvents"], "raw_lcu_events.ndjson");
    EXPECT_EQ(manifest["notes"].size(), 4u);
    EXPECT_FALSE(manifest.contains("gameId"));
}

TEST_F(CoachTrace, MatchesHaveFoldersWithSafeNames) {
    ASSERT_TRUE(write_strategic_tip_response("12/../34 äb-_", Json(1)));
    ASSERT_TRUE(write_strategic_tip_response("", Json(1)));
    // Each character outside the accepted set becomes one underscore: "/../" gives four, and the
    // space and "ä" give one each, although "ä" takes two bytes in UTF-8. An empty game id falls
    // back to runtime_game, so records without a match still have a folder.
    EXPECT_THAT(names_in(debug() / "strategic_tip_traces"), UnorderedElementsAre("12____34__b-_", "runtime_game"));
}

TEST_F(CoachTrace, AManifestSaysWhatMayLieBesideIt) {
    ASSERT_TRUE(write_raw_capture_manifest("7", {}));
    const fs::path traces = debug() / "quest_traces" / "7";
    EXPECT_THAT(names_in(traces), UnorderedElementsAre("raw_capture_manifest_v1.json"));
    EXPECT_EQ(read_json(traces / "raw_capture_manifest_v1.json").value()["game_id"], "7");

    // Two events give two lines, and an empty object is still written as "{}" because it counts as
    // a snapshot. The capture has no hp frames, so no file appears for them.
    ASSERT_TRUE(write_raw_capture_manifest("7", {.events = {1, 2}, .snapshot = Json::object()}));
    EXPECT_EQ(text_of(traces / "raw_live_client_events.ndjson"), "1\n2\n");
    EXPECT_EQ(text_of(traces / "raw_game_snapshots.ndjson"), "{}\n");
    EXPECT_FALSE(fs::exists(traces / "raw_hp_frames.ndjson"));
}

TEST_F(CoachTrace, QuestsAndTipsAreKept) {
    const Json one = Json::object({{"x", 1}});
    // The null last argument leaves no file behind, which is why three names are expected here and
    // quest_summary.json shows up only after write_quest_final_state.
    ASSERT_TRUE(write_quest_trace_files("7", one, one, one, Json()));
    const fs::path traces = debug() / "quest_traces" / "7";
    EXPECT_THAT(names_in(traces), UnorderedElementsAre("quest_plan_v1.json", "quest_runtime_state_final.json",
                                                       "quest_runtime_trace.ndjson"));
    EXPECT_EQ(text_of(traces / "quest_plan_v1.json"), "{\n  \"x\": 1\n}");
    ASSERT_TRUE(write_quest_final_state("7", one, one));
    EXPECT_TRUE(fs::exists(traces / "quest_summary.json"));

    ASSERT_TRUE(
        write_strategic_tip_capture("7", {.captured_at_ms = 5, .payload = one, .trigger = "fight", .capture_id = "c"}));
    // Ids, times and the schema version are stored in both camelCase and snake_case, so readers of
    // either spelling find them. The comparison is textual, so key order counts as well.
    EXPECT_EQ(
        text_of(debug() / "strategic_tip_traces" / "7" / "strategic_tip_payloads.ndjson"),
        R"({"captureId":"c","capture_id":"c","capturedAtMs":5,"captured_at_ms":5,"gameId":"7","game_id":"7","payload":{"x":1},"schemaVersion":"strategic_tip_raw_payload_v1","schema_version":"strategic_tip_raw_payload_v1","trigger":"fight"})"
        "\n");
}

TEST_F(CoachTrace, LinesOfSeveralWritersNeverMix) {
    const Json record = std::string(20'000, 'x');
    {
        // The inner block matters: leaving it destroys the jthreads, which joins them, so the file
        // is read only after the last writer has finished.
        std::vector<std::jthread> writers;
        for (int i = 0; i < 4; ++i)
            writers.emplace_back([&] {
                for (int line = 0; line < 25; ++line) static_cast<void>(write_strategic_tip_response("7", record));
            });
    }
    const std::string text = text_of(debug() / "strategic_tip_traces" / "7" / "strategic_tip_responses.ndjson");
    const auto lines = split(text, '\n');
    // Four writers with 25 records each make 100 lines, and the newline after the last one makes
    // split return an empty 101st piece.
    ASSERT_EQ(lines.size(), 101u);
    EXPECT_EQ(std::ranges::count(lines, record.to_text()), 100);
}

TEST_F(CoachTrace, AFailureIsTold) {
    // A plain file in the place of the application's folder keeps the directories from being
    // created. The writer has to report that through its result.
    folder.write(app_identifier, "a file where the folder should be");
    EXPECT_FALSE(write_strategic_tip_response("7", Json(1)));
}

}
}
