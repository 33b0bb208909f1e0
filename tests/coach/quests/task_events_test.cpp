/*
 * Checks the path from a piece of evidence to the points a quest task gets for it. Evidence
 * becomes an event with a stable key, repeats are dropped by that key, the event is booked under a
 * completion method, and the task's own methods then decide its score. The scoring test feeds the
 * result of one step into the next: a scored event goes on to the breakdown entry and to the sum.
 * Field names come in camelCase and snake_case, and several cases read under one spelling what was
 * written under the other.
 */
#include "coach/quests/task_events.hpp"
#include <gtest/gtest.h>
#include "coach/quests/task_evidence.hpp"
#include "coach/quests/task_scoring.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(TaskEvents, TheSameEvidenceHasTheSameId) {
    // The hash is held against a literal because the event_id check below calls the same function
    // on both sides and would not notice if the hash itself changed.
    EXPECT_EQ(task_event_hash(""), "14650fb0739d0383");
    // The key joins task, method and evidence id, here "t:m:e1", and the event id is built from
    // the hash of that key. Equal evidence for the same task and method therefore gets an equal
    // id.
    const Json event = build_task_event("t", "m", parsed(R"({"id": "e1", "points": 2.5, "time": "04:00",
        "confidence": null, "confidenceLabel": "high", "game_time_sec": 240})"));
    EXPECT_EQ(event["dedupeKey"], Json("t:m:e1"));
    EXPECT_EQ(event["event_id"], Json("qpe_" + task_event_hash("t:m:e1")));
    // Points of 2.5 are not a whole number and come out as 0; they are not rounded to 2 or 3.
    EXPECT_EQ(event["points"], Json(0));
    EXPECT_EQ(event["gameTime"], Json("04:00"));
    EXPECT_EQ(event["gameTimeSec"], Json(240));
    EXPECT_EQ(event["evidence"], Json::object());
    // The null under confidence is not passed over in favour of the "high" under confidenceLabel,
    // so the event has no label at all.
    EXPECT_FALSE(event.contains("confidenceLabel"));
    // Evidence without an id still yields a key; its last part is just empty.
    EXPECT_EQ(build_task_event("t", "m", {})["source_event_id"], Json("t:m:"));
}

TEST(TaskEvents, TheFirstOfEqualOnesStays) {
    // Five events go in and four stay. The second shares the key "a" with the first, although one
    // calls it dedupeKey and the other eventId. An empty dedupeKey means that the event can't be
    // compared: it neither falls back to eventId nor equals another empty one, so the third and
    // fourth both stay.
    auto events = parsed(R"([{"eventId": "a", "n": 1}, {"dedupeKey": "a", "n": 2}, {"dedupeKey": "", "eventId": "a"},
                             {"dedupeKey": "", "eventId": "a"}, {"event_id": "b"}])")
                      .take_items();
    const auto kept = dedupe_task_events(std::move(events));
    EXPECT_EQ(kept.size(), 4u);
    EXPECT_EQ(kept[0]["n"], Json(1));
}

TEST(TaskEvents, PlansWithoutARoleAreForJunglers) {
    EXPECT_EQ(quest_plan_role(parsed(R"({"role": "support"})")), "SUPPORT");
    EXPECT_EQ(quest_plan_role({}), "JUNGLE");
}

TEST(TaskEvidence, IsBookedUnderAMethod) {
    const Json evidence = parsed(R"([{"id": "1", "points": 5, "method_id": "own", "eventType": "tower_taken"}])");
    // Each booking is tried on the same piece of evidence, which brings 5 points and a method of
    // its own, so the differences below come from the booking alone.
    auto booked = [&](const EvidenceBooking& booking) { return book_evidence("t", booking, evidence.items()).at(0); };
    // This booking replaces the method that the evidence names, whereas the next one keeps "own"
    // and puts in its own method only if none is named, as the empty evidence further down shows.
    EXPECT_EQ(booked(mid_cs_lead)["methodId"], Json("mid_cs_lead_minute"));
    EXPECT_EQ(booked(jungle_not_behind)["methodId"], Json("own"));
    EXPECT_EQ(booked(spike_play_kill)["multiTaskAttribution"], Json(true));
    // A bad death is recorded but scores nothing: the 5 points become 0 and the event is marked as
    // not counted.
    EXPECT_EQ(booked(bad_death)["scorePoints"], Json(0));
    EXPECT_EQ(booked(bad_death)["counted"], Json(false));
    EXPECT_EQ(book_evidence("t", jungle_not_behind, parsed("[{}]").items())[0]["methodId"],
              Json("jungle_not_behind_minute"));
    EXPECT_EQ(book_tower_or_soft_window("t", evidence.items())[0]["method_id"], Json("tower_record"));

    const Json task = parsed(R"({"completionMethods": [{"id": "clean", "event_type": "clean_minute"}]})");
    // The event type is looked up among the task's methods by id. The task has "clean" but not
    // "other", which gets the general type death_window.
    EXPECT_EQ(book_death_windows("t", task, "clean", evidence.items())[0]["normalizedEventType"], Json("clean_minute"));
    EXPECT_EQ(book_death_windows("t", task, "other", evidence.items())[0]["normalizedEventType"], Json("death_window"));
}

TEST(TaskEvidence, TellsWorthlessDeaths) {
    const Json death = parsed(R"({"eventType": "player_death", "evidence": {"deathQuality": "low_value_confirmed"}})");
    // Both the event type and the confirmed quality are needed. The two checks below change one of
    // them at a time and leave the other as it is.
    EXPECT_TRUE(is_low_value_death(death));
    EXPECT_FALSE(is_low_value_death(changed(death, R"({"eventType": "champion_kill_participated"})")));
    EXPECT_FALSE(is_low_value_death(changed(death, R"({"evidence": {}})")));
}

TEST(TaskScoring, TheTasksMethodDecides) {
    // The method's scoringMode is null on purpose: a null that the task states still replaces the
    // event's "old". The event's null confidenceLabel, in contrast, does not keep out the method's
    // "Low", which is also put in lower case.
    const Json task = parsed(R"({"completionMethods": [{"id": "m", "scorePoints": 6, "scoringMode": null,
                                                        "checkpoint_sec": 480, "confidence": "Low"}]})");
    const Json scored = score_progress_event(task, parsed(R"({"methodId": "m", "points": 2, "scorePoints": 2,
                                                              "scoringMode": "old", "confidenceLabel": null})"));
    EXPECT_EQ(scored["points"], Json(2)) << "as the evaluator proposed";
    EXPECT_EQ(scored["score_points"], Json(6));
    EXPECT_TRUE(scored["scoringMode"].is_null());
    EXPECT_EQ(scored["checkpointSec"], Json(480));
    EXPECT_EQ(scored["confidence"], Json("low"));

    const Json entry = score_breakdown_entry(scored);
    EXPECT_EQ(entry["scorePoints"], Json(6));
    EXPECT_EQ(entry["confidence_label"], Json("low"));
    EXPECT_FALSE(entry.contains("points"));

    // The task has no method "x", so the event's own points are used, and a negative number is
    // raised to 0.
    const Json losing = score_progress_event(task, parsed(R"({"methodId": "x", "points": -3})"));
    EXPECT_EQ(losing["scorePoints"], Json(0));
    const std::vector<Json> events = {scored, losing, parsed(R"({"points": "4"})")};
    // The sum is 6 + 0 + 4. The first event counts with its decided 6 and not the proposed 2, and
    // the last has no score points, so its points are read, even as text.
    EXPECT_EQ(sum_event_score_points(events), 10);
}

TEST(TaskScoring, RatesSeveralTasksTogether) {
    // Without tasks, ranks and thresholds there is no track to show, even with 9 points.
    EXPECT_TRUE(score_track_json({.task_grade_ranks = {}, .thresholds = {}, .raw_score = 9}).is_null());
    const Json track = score_track_json({.task_ids = {"a", "b"},
                                         .task_grade_ranks = {1, 4},
                                         .thresholds = {{"s", 40}, {"a", 30}, {"b", 20}},
                                         .raw_score = 50,
                                         .rating_score = 40,
                                         .score_par = 30});
    // 40 points reach the S threshold, but the worst task has rank 1, a C, and the whole may be
    // only one grade above that, hence the B below.
    EXPECT_EQ(track["scoreGrade"], Json("S"));
    EXPECT_EQ(track["grade"], Json("B"));
    EXPECT_EQ(track["thresholds"]["c"], Json(0));
    EXPECT_EQ(track["task_ids"], Json::array({"a", "b"}));
}

}
}
