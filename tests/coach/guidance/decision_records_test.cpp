/*
 * Checks the records made of statuses, tips, quests and fights. Each builder copies chosen fields
 * into an event, brings times to whole milliseconds, cuts lists and texts to a limit, and leaves
 * out what is private or malformed. For statuses there is also a signature, which must stay the
 * same while only clocks and counters move, so that a repeated status can be told from a new one.
 */
#include "coach/guidance/decision_records.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::SizeIs;

// Good values are mixed with misfits on purpose: a number among the options, a null gate,
// coordinates and a confidence given as text, a position without coordinates, and private fields.
// The tests below check what becomes of them, so a tidier sample would test less.
constexpr std::string_view jungle_status = R"({"gameTime": 754.25, "role": " jungle ", "statusBubble":
    {"tone": "green", "label": {"zh": 1}, "stateKey": "gank", "gameTime": 754.25, "options": ["a", 1, "b"],
     "evidence": {"actionDecision": {"action": "gank", "revision": 1, "issuedAtMs": 5, "passedGates": ["near", null]},
                  "roleDecision": {"action": "farm", "issuedAtMs": 5},
                  "jungleGankWindow": {"windowId": "bot:7"}, "objectiveWindow": {"key": "dragon:1x"},
                  "objectiveLanes": {"remainingLanes": ["top"]},
                  "decisionTrace": [{"step": "vision"}, {"step": "gank", "checkedAtMs": 5}],
                  "resourceDecision": {"missingGates": ["vision"], "secret": 1}}},
    "runtimeAuthority": {"authorityFrameId": "f1", "camera": {"current_lane": "bot", "puuid": "x"},
                         "map": {"minimapPositions": "none", "minimap_positions": [
        {"team": "enemy", "champion": "vi", "game_coord": {"x": 1000, "y": "2000"}, "confidence": "0.8"},
        {"side": "ally", "team": 100, "x": 3000, "y": 4000},
        {"champion": "ahri"}]}}})";

// Uses "evaluated", the stage whose records are deduplicated by meaning. A missing signature
// throws here instead of comparing equal to another missing one.
std::string signature_of(const Json& status) {
    const Json event = build_status_bubble_runtime_event(status, "", 0, "evaluated");
    return std::string(event["_recording"]["semanticSignature"].as_text().value());
}

TEST(DecisionRecords, AStatusIsRecordedWithWhatItRestsOn) {
    const Json event = build_status_bubble_runtime_event(parsed(jungle_status), "mid", 3, "evaluated");
    // The status's own role beats the "mid" handed in, trimmed and in capitals, and 754.25 seconds
    // become 754'250 ms. actionDecision keeps its issuedAtMs while roleDecision loses it, and
    // neither "secret" nor the puuid gets through.
    const std::pair<const char*, Json> expected[] = {
        {"/eventKind", "status_decision"},
        {"/gameTime", 754'250},
        {"/role", "JUNGLE"},
        {"/authorityFrameId", "f1"},
        {"/status/tone", "green"},
        {"/statusPublication/options", parsed(R"(["a", "b"])")},
        {"/statusPublication/actionDecision",
         parsed(R"({"action": "gank", "revision": 1, "issuedAtMs": 5, "passedGates": ["near"]})")},
        {"/statusPublication/roleDecision", parsed(R"({"action": "farm"})")},
        {"/jungleReminderEvidence",
         parsed(R"({"windowId": "bot:7", "remainingLane": "top", "schemaVersion": "jungle_reminder_evidence_v1"})")},
        {"/resourceDecision", parsed(R"({"missingGates": ["vision"]})")},
        {"/camera", parsed(R"({"current_lane": "bot"})")},
        {"/claimPolicy/provesFrontendEventEmitted", false},
        {"/_recording/dedupeMode", "semantic_transition"},
        {"/_recording/dedupeChannel", "status:evaluated:JUNGLE"}};
    for (const auto& [place, value] : expected) EXPECT_EQ(event.at_pointer(place), value) << place;
    // Its only translation is a number, so the whole label goes.
    EXPECT_FALSE(event["statusPublication"].contains("label"));
    // Ahri has no coordinates and is left out; the other two stay although they are spelled
    // differently.
    ASSERT_THAT(event["positionSnapshot"].items(), SizeIs(2));
    EXPECT_EQ(event["positionSnapshot"][0]["confidence"], Json(0.8));
    EXPECT_EQ(event["positionSnapshot"][0]["game_coord"], parsed(R"({"x": 1000.0, "y": 2000.0})"));
    // A team given as the number 100 is not translated, nor is "side" used in its place.
    EXPECT_TRUE(event["positionSnapshot"][1]["team"].is_null());

    // Here the time is already in milliseconds and is only rounded, 1500.5 to 1501. The status has
    // no role, so the one handed in is used.
    const Json shown = build_status_bubble_runtime_event(parsed(R"({"gameTimeMs": 1500.5})"), " mid ", 3, "emitted");
    EXPECT_EQ(shown["gameTime"], Json(1501));
    EXPECT_EQ(shown["role"], Json("MID"));
    // Each showing is an event of its own, so emitted ones are not deduplicated.
    EXPECT_EQ(shown["_recording"]["dedupeMode"], Json("none"));
    EXPECT_FALSE(shown.contains("statusPublication"));
    EXPECT_EQ(build_status_bubble_runtime_event(Json(), "", -1, "emitted")["gameTime"], Json(0));
}

TEST(DecisionRecords, AStatusIsNewsWhenItMeansSomethingElse) {
    const Json status = parsed(jungle_status);
    // Times, revisions and the age of the camera frame are not news. The live verdict is, since it
    // wasn't there before, even though it brings an expiry with it. A champion may move a little:
    // x from 1000 to 1100 keeps the signature, 1200 changes it.
    const std::tuple<const char*, Json, bool> cases[] = {
        {"/gameTime", 760, false},
        {"/statusBubble/gameTime", 760, false},
        {"/statusBubble/evidence/actionDecision/revision", 2, false},
        {"/statusBubble/evidence/actionDecision/issuedAtMs", 9, false},
        {"/statusBubble/expiresAt", 771.5, false},
        {"/statusBubble/evidence/jungleLiveVerdict", parsed(R"({"kind": "gank", "expiresAt": 761.5})"), true},
        {"/statusBubble/evidence/decisionTrace/1/checkedAtMs", 77, false},
        {"/runtimeAuthority/camera/frameAgeMs", 41, false},
        {"/runtimeAuthority/map/minimap_positions/0/game_coord/x", 1100, false},
        {"/runtimeAuthority/map/minimap_positions/0/game_coord/x", 1200, true},
        {"/statusBubble/evidence/actionDecision/action", "farm", true},
        {"/statusBubble/tone", "red", true}};
    for (const auto& [place, value, is_news] : cases)
        EXPECT_EQ(signature_of(changed_at(status, place, value)) != signature_of(status), is_news) << place;
}

TEST(DecisionRecords, WhatWasShownIsRecordedWithoutSecrets) {
    // The blank trigger falls back to "lane_tip". primaryTip is present, if null, so "x" doesn't
    // replace it. Of the nested plan only the lane survives: the filter has to reach below the top
    // level to drop the password, token and path.
    const Json tip = build_live_guidance_runtime_event(
        parsed(
            R"({"trigger": " ", "game_time": 60.5, "primaryTip": null, "text": "x", "coachNote": {"boundTaskId": "t"},
                   "strategyDecision": {"summonerName": "me", "plan": {"password": 1, "accessToken": "t", "recordingPath": "/", "lane": "top"}}})"),
        "lane_tip");
    EXPECT_EQ(tip["gameTime"], Json(60'500));
    EXPECT_EQ(tip["guidance"], parsed(R"({"trigger": "lane_tip", "text": null, "bound_task_id": "t", "source": null,
        "priority_key": null, "mainline_phase": null, "status": null,
        "strategy_decision": {"plan": {"lane": "top"}}})"));

    Json quests = parsed(R"({"state": "active", "tasksById": {"a": {"taskId": " "}}, "recentSoftEvents": []})");
    // Fourteen tasks, of which the seven with even numbers share one id.
    for (int i = 10; i < 24; ++i)
        quests.member("tasksById")
            .set(fmt::format("t{}", i), Json::object({{"task_id", i % 2 ? Json(fmt::format("t{}", i)) : Json("even")},
                                                      {"progress", Json::object({{"current", 2}, {"other", 1}})}}));
    const Json tasks = build_quest_runtime_state_event(quests)["questRuntimeState"]["tasks"];
    // The blank id of "a" is skipped, so index 1 is t11. Tasks with the same id are not merged, or
    // only eight would be left; the list is simply cut at ten.
    ASSERT_THAT(tasks.items(), SizeIs(10));
    EXPECT_EQ(tasks[1]["task_id"], Json("t11"));
    EXPECT_EQ(tasks[1]["progress"], parsed(R"({"current": 2})"));

    Json progress = Json::array();
    // Multiplying by 7 modulo 20 gives each second from 100 to 119 once, out of order, so neither
    // the first nor the last twelve in the list are the latest twelve.
    for (int i = 0; i < 20; ++i)
        progress.push(Json::object({{"gameTimeSec", 100 + i * 7 % 20}, {"taskId", i < 10 ? "a" : "b"}}));
    const Json kept = build_quest_runtime_state_event(
        Json::object({{"recentProgressEvents", progress}}))["questRuntimeState"]["recent_progress_events"];
    ASSERT_THAT(kept.items(), SizeIs(12)) << "the latest, not those of the first task";
    // Twenty less twelve drops 100 to 107, and the rest come sorted by time.
    EXPECT_EQ(kept[0]["gameTimeSec"], Json(108));
    EXPECT_EQ(kept[11]["gameTimeSec"], Json(119));

    const Json fight = build_teamfight_runtime_event(
        parsed(R"({"gameTime": 5, "trigger": {"gameTimeSec": 301.5}, "activeTaskIds": [1, 2, 3, 4, 5, 6, 7]})"));
    // The moment of the trigger, 301.5 seconds, goes before the 5 of the event around it.
    EXPECT_EQ(fight["gameTime"], Json(301'500));
    EXPECT_THAT(fight["teamfight"]["active_task_ids"].items(), SizeIs(6));
}

TEST(DecisionRecords, LongTextsAreCutBetweenCharacters) {
    std::string text;
    // Three bytes each in UTF-8, so 241 characters are 723 bytes.
    for (int i = 0; i < 241; ++i) text += "中";
    const auto recorded = [](std::string_view shown) {
        const Json event = build_live_guidance_runtime_event(
            Json::object({{"strategyDecision", Json::object({{"plan", shown}})}}), "");
        return std::string(event["guidance"]["strategy_decision"]["plan"].as_text().value());
    };
    // The limit is 240 characters, not bytes: 240 times 3 is 720. Cutting by bytes could split a
    // character and leave broken text. One character fewer and nothing is cut.
    EXPECT_EQ(recorded(text), text.substr(0, 720) + "…");
    EXPECT_EQ(recorded(text.substr(3)), text.substr(3));
}

}
}
