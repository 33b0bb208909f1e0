/*
 * Checks what a review says about a recorded match: how many allies died after a moment, whether
 * the game was won, and how recommended reminders did. The fixture writes samples with two deaths
 * and reads them back as a match; the tests then ask for the outcome at a moment or hand in
 * reminder starts. What the samples can't settle must come out as null, while deaths that are
 * certain stay counted.
 */
#include "coach/reminder_review/reminder_review.hpp"
#include <gtest/gtest.h>
#include "coach/reminder_review/official_match.hpp"
#include "coach/reminder_review/recorded_story.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {
namespace {

// Garen and Vi die at 5:05 and 5:12.
struct ReminderReview : testing::Test, RecordedStory {
    ReviewedMatch read(std::string_view more_events = "[]", double until = 330) const {
        Json events =
            parsed(R"([{"EventID": 900, "EventName": "ChampionKill", "EventTime": 305.0, "VictimName": "Garen"},
                                 {"EventID": 901, "EventName": "ChampionKill", "EventTime": 312.0, "VictimName": "Vi"}])");
        const Json more = parsed(more_events);
        for (const Json& event : more.items()) events.push(event);
        std::vector<Json> samples;
        // Each sample carries the same whole list, so even the one of 280 names the deaths of 305
        // and 312.
        for (double time = 280; time <= until; time += 2)
            samples.push_back(changed_at(sample(time), "/allGameData/events/Events", events));
        write(sources.live_client_sample_paths[0], samples);
        return read_reviewed_match(sources, account, Scope());
    }
    test::Variable clock_is_sure{"TARNIVEL_REVIEW_V4_CLIENT_RECORDS", "off"};
};

TEST_F(ReminderReview, KnowsWhatFollowedAMoment) {
    // From 306 only Vi's death at 312 counts, from 300 both. Samples that end at 320 don't reach
    // far enough past 306, so the total and the victory are unknown, though one death is
    // confirmed. The victim Somebody leaves the total open too, but not the victory.
    const struct {
        double moment, until;
        const char *events, *outcome;
    } cases[] = {
        {300, 330, "[]", R"({"alliedDeaths": 2, "confirmedAlliedDeaths": 2, "lostTwo": true, "ownVictory": false})"},
        {306, 330, "[]", R"({"alliedDeaths": 1, "confirmedAlliedDeaths": 1, "lostTwo": false, "ownVictory": false})"},
        {306, 320, "[]", R"({"alliedDeaths": null, "confirmedAlliedDeaths": 1, "lostTwo": null, "ownVictory": null})"},
        {306, 330, R"([{"EventName": "ChampionKill", "EventTime": 310, "VictimName": "Somebody"}])",
         R"({"alliedDeaths": null, "confirmedAlliedDeaths": 1, "lostTwo": null, "ownVictory": false})"},
        {306, 330, R"([{"EventName": "GameEnd", "EventTime": 314, "Result": "Win"}])",
         R"({"alliedDeaths": 1, "confirmedAlliedDeaths": 1, "lostTwo": false, "ownVictory": true})"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(outcome_of_moment(read(c.events, c.until), c.moment), parsed(c.outcome)) << c.moment << c.events;
}

TEST_F(ReminderReview, TellsHowRecommendedRemindersDid) {
    ReviewedMatch match = read();
    const Json start = parsed(R"({"startId": "a", "ruleId": "r", "outputMode": "audio", "gameTime": 306,
        "validated": true, "rule": {"id": "r", "text": "Leave.", "origin": "postgame_recommendation"}})");
    // Of these five starts two count: the repeated a once, and b as caption only. The one that
    // isn't validated and the one whose rule comes from code are left out.
    match.reminder_starts = {start, start, changed(start, R"({"startId": "b", "outputMode": "caption_only"})"),
                             changed(start, R"({"startId": "c", "validated": false})"),
                             changed(start, R"({"startId": "d", "rule": {"id": "r", "origin": "code"}})")};
    const Json review = build_reminder_review(match, account, {}, {});
    ASSERT_EQ(review["followups"].size(), 1u);
    const Json& followup = review["followups"][0];
    EXPECT_EQ(followup["startedCount"], Json(1));
    EXPECT_EQ(followup["captionOnlyCount"], Json(1));
    EXPECT_EQ(followup["starts"][0]["outcome"]["confirmedAlliedDeaths"], Json(1));
    EXPECT_EQ(review["rule"]["conditions"].size(), 4u);
    EXPECT_EQ(review["backtestUnavailableReason"], Json("recording_inputs_unavailable"));

    // Spaces and capitals don't matter: this turns the setting on over the fixture's off, and the
    // outcome is withheld.
    const test::Variable unsure("TARNIVEL_REVIEW_V4_CLIENT_RECORDS", " YES ");
    const Json cautious = build_reminder_review(match, account, {}, {})["followups"][0]["starts"][0];
    EXPECT_EQ(cautious["outcome"], Json());
    EXPECT_EQ(cautious["clockUnverified"], Json(true));
}

TEST_F(ReminderReview, KnowsTheRestWhereSamplesAreLost) {
    // The line of another game ends what this file gives, so the frames are 300 from here and 304
    // from the next file. The start of the reminder is still read.
    write(sources.live_client_sample_paths[0], {sample(300), changed(sample(302), R"({"gameId": 7002})")});
    write(sources.live_client_sample_paths.emplace_back(folder.path() / "after the crash.jsonl"), {sample(304)});
    write(sources.runtime_decision_event_paths[0],
          {parsed(R"({"gameId": 7001, "schemaVersion": "coach_reminder_started_v1", "start": {"startId": "a"}})")});
    const ReviewedMatch match = read_reviewed_match(sources, account, Scope());
    EXPECT_FALSE(match.complete);
    EXPECT_EQ(match.frames.size(), 2u);
    EXPECT_EQ(Json(match.reminder_starts), parsed(R"([{"startId": "a"}])"));
}

}
}
