/*
 * Checks how the payload for a strategic tip is made smaller in place. Compaction first removes
 * what is told twice, unfolds cached values and summarizes notes; if the text is still over the
 * limit, it drops whole heavy parts. Most tests compare complete documents, so a field kept or
 * lost by accident shows up as well. The last test covers a separate helper that reduces a context
 * to who vouches for the lanes.
 */
#include "coach/advice/strategic_payload.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

Json compacted(std::string_view payload) {
    Json document = parsed(payload);
    compact_strategic_payload(document);
    return document;
}

TEST(StrategicPayload, TellsEachThingOnce) {
    // A copy goes only if the place meant to keep the fact really has it. A null `coachPlan`
    // therefore leaves both mainlines, and an empty `enemyJungleTracking` or a null
    // `lanePressureCompact` does not displace the other spelling beside it. With a filled value
    // the copies in the evidence go, in either spelling. An empty text such as `objective` is
    // kept, since compaction removes repeats, not blanks.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"coachPlan": {"focus": "farm", "other": 1},
             "context": {"mainline": {"a": 1}, "strategicEvidence": {"mainline": {"a": 1}, "objective": "dragon"}}})",
         R"({"coachPlan": {"focus": "farm"}, "context": {"strategicEvidence": {"objective": "dragon"}}})"},
        {R"({"coachPlan": null, "context": {"mainline": {"a": 1}, "strategicEvidence": {"mainline": {"a": 1}}}})",
         R"({"coachPlan": null, "context": {"mainline": {"a": 1}, "strategicEvidence": {"mainline": {"a": 1}}}})"},
        {R"({"livePolicyContext": {"a": 1}, "context": {"strategicEvidence": {"tacticalIdentity": 1, "objective": ""}}})",
         R"({"livePolicyContext": {"a": 1}, "context": {"strategicEvidence": {"objective": ""}}})"},
        {R"({"context": {"recentStatusBubble": {"tone": "go"}, "recent_status_bubble": {"tone": "go"},
                         "strategicEvidence": {"recentStatusBubble": 1},
                         "runtimeEvidence": {"statusBubble": {"tone": "go"}, "source": "s"}}})",
         R"({"context": {"recentStatusBubble": {"tone": "go"}, "strategicEvidence": {},
                         "runtimeEvidence": {"source": "s"}}})"},
        {R"({"context": {"enemyJungleTracking": {}, "enemy_jungle_tracking": 1,
                         "strategicEvidence": {"enemy_jungle_tracking": 1},
                         "runtimeEvidence": {"enemyJungleTracking": 1, "enemy_jungle_tracking": 1}}})",
         R"({"context": {"enemyJungleTracking": {}, "enemy_jungle_tracking": 1, "strategicEvidence": {},
                         "runtimeEvidence": {"enemyJungleTracking": 1}}})"},
        {R"({"context": {"enemyJungleTracking": 1, "enemyJungleTrackingState": 1,
                         "runtimeEvidence": {"enemyJungleTracking": 1, "enemy_jungle_tracking_state": 1}}})",
         R"({"context": {"enemyJungleTracking": 1, "runtimeEvidence": {}}})"},
        {R"({"context": {"objectiveState": {"a": 1}, "teamState": {"a": 1}, "objective_state": 1,
                         "strategicEvidence": {"objectiveState": 1, "team_state": 1}}})",
         R"({"context": {"objectiveState": {"a": 1}, "teamState": {"a": 1}, "objective_state": 1,
                         "strategicEvidence": {}}})"},
        {R"({"context": {"questBoundTask": {"a": 1}, "quest_bound_task": 1, "lanePressureCompact": null,
                         "lane_pressure_compact": 1, "runtimeEvidence": {"questBoundTask": 1}}})",
         R"({"context": {"questBoundTask": {"a": 1}, "lanePressureCompact": null, "lane_pressure_compact": 1,
                         "runtimeEvidence": {}}})"},
    };
    for (const auto& [payload, expected] : cases) EXPECT_EQ(compacted(payload), parsed(expected)) << payload;
}

TEST(StrategicPayload, UnfoldsWhatWasKnownAMomentAgo) {
    // The cached value replaces the one already there, so "new" wins over "old". Names in snake
    // case are turned into camel case, the bubble is found two levels down and loses "extra", and
    // `cachedRuntime` itself disappears.
    EXPECT_EQ(compacted(R"({"context": {"runtimeEvidence": {"laneState": "old",
                  "cachedRuntime": {"a": {"b": {"status_bubble": {"tone": "go", "extra": 1}}}, "lane_state": "new"}}}})"),
              parsed(R"({"context": {"runtimeEvidence": {"laneState": "new", "statusBubble": {"tone": "go"}}}})"));
}

TEST(StrategicPayload, SummarizesNotesAndKeepsTheLastThatCounted) {
    Json notes = Json::array();
    for (int number = 1; number <= 6; ++number) notes.push(Json::object({{"text", std::to_string(number)}}));
    notes.item(1) = parsed(R"({"text": "2", "displayed": true, "deliveredStrategy": {"action": "ward"}})");
    // A blank action does not count as delivered advice, even though the note was displayed. If it
    // did, note 4 would be the last that counted and note 2 would be dropped.
    notes.item(3) = parsed(R"({"text": "4", "displayed": true, "deliveredStrategy": {"action": " "}})");
    Json payload = Json::object({{"coachNotes", notes}, {"context", Json::object()}});
    compact_strategic_payload(payload);

    std::string kept;
    for (const Json& note : std::as_const(payload)["coachNotes"].items()) kept += text_of(note["text"]);
    // The last three notes stay, and note 2 is added as the latest with a real action, in the
    // original order. The summary still counts all six.
    EXPECT_EQ(kept, "2456");
    const Json& context = std::as_const(payload)["context"];
    EXPECT_EQ(context["coachNoteSummary"]["totalCount"], Json(6));
    EXPECT_FALSE(context.contains("coach_note_summary"));
    // Something other than an array gives an empty history.
    EXPECT_EQ(recent_strategy_history(parsed(R"({"text": "a"})")), Json::array());
}

// A payload that has so many bytes once it is compacted
Json payload_of(std::size_t bytes) {
    // Each entry takes 410 bytes with quotes, colon and comma, so the filler alone comes to about
    // 94'300, a little under the 96'000 asked for.
    Json filler = Json::object();
    for (int number = 0; number < 230; ++number) filler.set(std::to_string(1000 + number), std::string(400, 'x'));
    Json payload = Json::object({{"coachNotes", parsed(R"([{"text": "a"}])")},
                                 {"context", parsed(R"({"matchContext": {"a": 1}, "lane": 1,
                                                        "runtimeEvidence": {"laneState": 1, "itemState": 1}})")},
                                 {"filler", std::move(filler)}});
    // Compaction changes the size by itself, so each round measures a compacted copy and pads the
    // uncompacted payload.
    for (int number = 0;; ++number) {
        Json compact = payload;
        compact_strategic_payload(compact);
        // The `min` keeps the unsigned subtraction from wrapping when the text is already longer
        // than asked; the payload is then returned as it is.
        const std::size_t missing = bytes - std::min(bytes, compact.to_text().size());
        if (missing == 0) return payload;
        const std::string key = std::to_string(100 + number);  // takes 9 bytes beside its value
        // A long step adds 309 bytes and is taken only when more than 400 are missing, so at least
        // 92 remain and `missing - 9` cannot wrap in the next round. That round then hits the size
        // exactly.
        payload.member("filler").set(key, std::string(missing > 400 ? 300 : missing - 9, 'y'));
    }
}

TEST(StrategicPayload, DropsTheHeaviestPartsOfWhatIsStillTooLarge) {
    Json fits = payload_of(96'000);
    // The copy must be made before compaction, so that the two differ by the 7 bytes alone: one
    // lands on the limit of 96'000, which is still allowed, the other at 96'007.
    Json too_large = fits;
    too_large.set("z", "");  // 7 bytes
    compact_strategic_payload(fits);
    compact_strategic_payload(too_large);
    EXPECT_EQ(strategic_tip_payload_sizes(fits).payload, 96'000u);
    EXPECT_TRUE(fits.contains("coachNotes"));
    EXPECT_FALSE(too_large.contains("coachNotes"));
    // Dropping is selective: the notes, `matchContext` and `laneState` go, while the small `lane`
    // and `itemState` stay.
    EXPECT_EQ(std::as_const(too_large)["context"]["lane"], Json(1));
    EXPECT_FALSE(std::as_const(too_large)["context"].contains("matchContext"));
    EXPECT_EQ(std::as_const(too_large)["context"]["runtimeEvidence"], parsed(R"({"itemState": 1})"));
}

TEST(StrategicPayload, NamesWhoKnowsTheLanes) {
    EXPECT_EQ(
        lane_authority_context(parsed("{}")),
        parsed(R"({"laneAuthority": "official_in_game", "matchContext": {"match": {"source": "official_in_game"}}})"));
    // A given authority is kept rather than replaced by the default. The source moves under
    // `match`, the version gets its camel case name, and the players are left out.
    EXPECT_EQ(lane_authority_context(
                  parsed(R"({"laneAuthority": "lcu", "matchContext": {"schema_version": "v1", "source": "s",
                                          "players": [1]}})")),
              parsed(R"({"laneAuthority": "lcu", "matchContext": {"schemaVersion": "v1", "match": {"source": "s"}}})"));
}

}
}
