/*
 * Feeds JSON payloads to ingest_runtime_evidence and checks what then lies in the state's
 * MatchDocuments: the evidence record, the coach's plan and his notes. The kind given with a
 * payload decides whether it may replace what is there, and a clock set by hand decides how long a
 * record counts. The tests at the end call the helpers for coach documents directly, without an
 * ingest.
 */
#include "services/bridge/runtime_evidence.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/match_documents.hpp"
#include "support/parsed.hpp"

namespace tarnivel::bridge {
namespace {

struct RuntimeEvidence : testing::Test {
    ManualClock clock{50'000};
    BridgeState state{clock};

    // Returns a copy of the stored record and not the result of the ingest, so a payload that
    // changes nothing shows up as the record that was there before.
    Json after(const char* payload, const char* kind = "status_signal") {
        ingest_runtime_evidence(state, parsed(payload), kind);
        return state.area<MatchDocuments>().lock()->runtime_evidence;
    }
};

TEST_F(RuntimeEvidence, FindsEachPartWhereverItLies) {
    struct Case {
        const char* name;
        const char* payload;
        const char* pointer;
        const char* expected;
    };
    // All cases run on one state. "authority alone" expects the whole of runtimeEvidence, so it
    // also proves that the visions of earlier cases are gone and records aren't merged. Where
    // names compete, visionState inside the evidence beats vision_state and the root's, and the
    // root's selfPosition replaces [2] while self_position keeps its [3].
    const Case cases[] = {
        {"vision alone", R"({"context":{"visionState":{"a":1}}})", "/runtimeEvidence", R"({"visionState":{"a":1}})"},
        {"subtraction in place of an empty vision", R"({"visionState":{},"visionSubtraction":{"source":"x"}})",
         "/runtimeEvidence/visionState", R"({"schemaVersion":"vision_state_from_minimap_detector_v1","source":"x"})"},
        {"evidence keeps its own vision",
         R"({"runtimeEvidence":{"vision_state":{"b":2},"visionState":{"a":1}},"visionState":{"c":3}})",
         "/runtimeEvidence/visionState", R"({"a":1})"},
        {"the root's position wins",
         R"({"selfPosition":[1],"runtimeEvidence":{"selfPosition":[2],"self_position":[3]}})", "/jungleRuntimeEvidence",
         R"({"selfPosition":[1],"self_position":[3]})"},
        {"authority alone", R"({"runtime_authority":{"x":1}})", "/runtimeEvidence", R"({"runtimeAuthority":{"x":1}})"},
        {"camera inside the jungle evidence", R"({"jungleRuntimeEvidence":{"camera_lane_inspection":{"l":1}}})",
         "/jungleRuntimeEvidence/cameraLaneInspection", R"({"l":1})"},
    };
    for (const Case& c : cases) EXPECT_EQ(after(c.payload).at_pointer(c.pointer), parsed(c.expected)) << c.name;
    EXPECT_FALSE(ingest_runtime_evidence(state, parsed("[1]"), "x"));
}

// The record is stored at 50,000, so at 60,000 it is exactly 10,000 ms old and still given back:
// the limit is inclusive.
TEST_F(RuntimeEvidence, IsGivenBackOnlyWhileItIsYoung) {
    after(R"({"mapSignal":{"a":1}})", "opening_brief_update");
    clock.set_unix_ms(60'000);
    EXPECT_EQ(fresh_runtime_evidence(state, 10'000)["cacheAgeMs"].as_u64(), 10'000u);
    clock.set_unix_ms(60'001);
    EXPECT_TRUE(fresh_runtime_evidence(state, 10'000).is_null());
}

TEST_F(RuntimeEvidence, OfOthersOutlivesTheCoachsCards) {
    const char *report = R"({"enemyJunglerLastSeen":{"side":"bot"}})", *card = R"({"runtimeAuthority":{"x":1}})";
    const auto source = [](const Json& record) { return std::string(text_of(record["source"])); };
    EXPECT_EQ(source(after(card, "status_signal")), "status_signal");
    EXPECT_EQ(source(after(report, "JUNGLE_RUNTIME_EVIDENCE_UPDATE")), "JUNGLE_RUNTIME_EVIDENCE_UPDATE");
    // The clock still stands at the time of the report, so cards of these four kinds leave it in
    // place. The first card above was kept because nothing lay there yet.
    for (const char* kind : {"status_signal", "realtime_tip", "strategic_tip", "realtime_runtime_note"})
        EXPECT_EQ(source(after(card, kind)), "JUNGLE_RUNTIME_EVIDENCE_UPDATE") << kind;
    EXPECT_EQ(source(after(report, "renderer_runtime_evidence")), "renderer_runtime_evidence");
    clock.set_unix_ms(60'001);
    EXPECT_EQ(source(after(card, "realtime_tip")), "realtime_tip") << "the report is too old to be of use";
}

TEST_F(RuntimeEvidence, KeepsPlansAndNotes) {
    const char* document =
        R"({"data":{"coachPlan":{"planId":"p1","focus":"farm"},"coachNotes":["hi",{"id":"n","text":"a"}]}})";
    after(document, "realtime_tip");
    EXPECT_TRUE(state.area<MatchDocuments>().lock()->coach_plan->is_null());
    EXPECT_EQ(state.area<MatchDocuments>().lock()->coach_notes.size(), 2u);
    EXPECT_TRUE(state.area<MatchDocuments>().lock()->runtime_evidence.is_null());

    // The same document under another kind does set the plan, with its id in both spellings. Its
    // notes arrive a second time here.
    after(document, "algo_realtime");
    EXPECT_EQ(*state.area<MatchDocuments>().lock()->coach_plan,
              parsed(R"({"focus":"farm","planId":"p1","plan_id":"p1"})"));
    // The id "n" is known already, so the text is replaced in its place; after three ingests there
    // are still two notes.
    after(R"({"coachNote":{"id":"n","text":"b"}})");
    const auto notes = state.area<MatchDocuments>().lock()->coach_notes;
    ASSERT_EQ(notes.size(), 2u);
    EXPECT_EQ(notes[1]["text"].as_text(), "b");
    EXPECT_EQ(live_policy_context(state)["focus"].as_text(), "farm");
}

TEST(CoachDocuments, BoundTheirSize) {
    Json list;
    for (int i = 0; i < 20; ++i) list.push(i);
    EXPECT_EQ(sanitize_json(list).size(), 14u);
    EXPECT_EQ(sanitize_json(std::string(2000, 'x')).as_text()->size(), 1600 + std::string_view("…").size());
    Json deep = 1;
    // Nine arrays around the 1 are too deep, and the outermost comes back empty, not as a chain of
    // nested arrays.
    for (int i = 0; i < 9; ++i) deep = Json::array({deep});
    EXPECT_TRUE(sanitize_json(deep).empty());
    // A blank schema_version leaves no version at all in the plan, not even the one under
    // schemaVersion.
    EXPECT_EQ(normalize_coach_plan(parsed(R"({"schema_version":" ","schemaVersion":"x","focus":"f"})")),
              parsed(R"({"focus":"f"})"));
    EXPECT_EQ(normalize_coach_plan(parsed(R"({"other":1})")), parsed(R"({"other":1})"));
}

TEST(CoachDocuments, KeepTheLastDisplayedNote) {
    std::vector<Json> notes;
    for (int i = 0; i < 6; ++i) notes.push_back(Json::object({{"id", i}}));
    // Of notes 0 to 5 with room for three, the last three would be 3, 4 and 5. The displayed note
    // takes one of these places, so 3 goes and 1 stays.
    notes[1] = parsed(R"({"id":1,"displayed":true,"deliveredStrategy":{"action":"go"}})");
    trim_coach_note_history(notes, 3);
    std::vector<std::int64_t> ids;
    for (const Json& note : notes) ids.push_back(*note["id"].as_i64());
    EXPECT_THAT(ids, testing::ElementsAre(1, 4, 5));
}

TEST(CoachDocuments, GiveProgressOfTheAskedGameOnly) {
    BridgeState state;
    // A gameId of "0" doesn't count as an id, so game_id decides. Asked without an id, as in the
    // last line, the progress is given whatever its game.
    state.area<MatchDocuments>().lock()->quest_progress = parsed(R"({"gameId":"0","game_id":42})");
    EXPECT_FALSE(quest_progress_for_game(state, 42).is_null());
    EXPECT_TRUE(quest_progress_for_game(state, 43).is_null());
    EXPECT_FALSE(quest_progress_for_game(state, {}).is_null());
}

}
}
