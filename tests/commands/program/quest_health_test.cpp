#include "commands/program/quest_health.hpp"
#include <gtest/gtest.h>
#include "coach/context/quest_state.hpp"
#include "services/bridge/match_documents.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {

TEST(QuestHealth, SaysWhyThereIsNothingToTell) {
    const bridge::BridgeState bridge;
    const Json summary = quest_health_summary(bridge);
    EXPECT_EQ(summary["diagnosis"], "no_quest_runtime_state_cached");
    EXPECT_EQ(summary["latestRuntimeStateKnown"], Json(false));
    EXPECT_EQ(summary["phaseRating"], Json());
    EXPECT_EQ(summary["coachNotes"], parsed(R"({"count": 0, "latest": []})"));
}

TEST(QuestHealth, ShortensTheTasksOfTheMatch) {
    bridge::BridgeState bridge;
    const std::string long_label(61, 'x');
    bridge.area<coach::SharedQuestState>().lock()->quest_state = parsed(fmt::format(
        R"({{"schemaVersion": "quest_runtime_state_v1", "plan_id": "p-7", "state": "active",
            "tasksById": {{
              "farm": {{"title": "Farm", "score": "7", "rawScore": 9, "ratingScore": 2.5, "statusLight": {{"label": "{}"}},
                        "scoreBreakdown": [{{"event_id": "a"}}, {{"eventId": "b"}}, {{"eventId": "c"}}, {{"eventId": "d", "points": 3}}],
                        "progress": {{"current": 4, "target": 9}}, "recent_progress_events": [1, 2]}},
              "": {{"task_id": "ward", "statusLight": null, "status_light": {{"tone": "go"}}}}}}}})",
        long_label));
    for (int note = 1; note <= 6; ++note)
        bridge.area<bridge::MatchDocuments>().lock()->coach_notes.push_back(
            Json::object({{"noteId", std::to_string(note)}, {"game_time", note}}));

    const Json summary = quest_health_summary(bridge);
    EXPECT_EQ(summary["planId"], "p-7");
    EXPECT_EQ(summary["taskCount"], Json(2));
    const Json &ward = summary["tasks"][0], &farm = summary["tasks"][1];
    EXPECT_EQ(ward["taskId"], "ward");
    EXPECT_EQ(ward["statusLight"], Json()) << "the first name that is there decides";
    EXPECT_EQ(ward["ratingScore"], Json());
    EXPECT_EQ(farm["score"], Json(0)) << "here too";
    EXPECT_EQ(farm["ratingScore"], Json(3));
    EXPECT_EQ(farm["progressTarget"], Json(9));
    EXPECT_EQ(farm["progressEventCount"], Json(2));
    EXPECT_EQ(farm["scoreBreakdownCount"], Json(4));
    EXPECT_EQ(farm["recentScoreBreakdown"].size(), 3u);
    EXPECT_EQ(farm["recentScoreBreakdown"][0]["scorePoints"], Json(3)) << "the newest first";
    EXPECT_EQ(farm["statusLight"]["label"], long_label.substr(1) + "…");
    EXPECT_EQ(summary["coachNotes"]["count"], Json(6));
    EXPECT_EQ(summary["coachNotes"]["latest"].size(), 5u);
    EXPECT_EQ(summary["coachNotes"]["latest"][0]["gameTimeSec"], Json(6));
}

}
