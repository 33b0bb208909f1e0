/*
 * Checks what a phone in a coach room gets to see. Values arrive on named channels,
 * coach_room_update turns them into updates, and applying one changes the shared content and tells
 * whether the phone shows something else now. The game phases among them begin and end a match and
 * so decide when older content is dropped, which makes the order of the calls part of each test.
 * The later tests call the builders of single sections directly, with the many forms their input
 * may take.
 */
#include <gmock/gmock.h>
#include "services/rooms/coach_room/match_sections.hpp"
#include "services/rooms/coach_room/strategy.hpp"
#include "services/rooms/coach_room/updates.hpp"
#include "support/parsed.hpp"

namespace tarnivel::rooms {
namespace {

// Handed in wherever a time is needed, so that times derived from it can be compared exactly.
constexpr std::uint64_t now_ms = 1'750'000'000'000;

struct PhoneContent : testing::Test {
    // True when the phone shows something else now
    bool hear(std::string_view channel, const Json& value) {
        auto update = coach_room_update(channel, value, now_ms);
        // A value that yields no update counts as no change.
        return update && update->apply(content);
    }
    bool hear_text(std::string_view channel, std::string_view value) { return hear(channel, parsed(value)); }
    void pass_through(std::initializer_list<const char*> phases) {
        // Whether the phone shows something new is ignored here; tests that care about it call
        // hear themselves.
        for (const char* phase : phases) hear("gameflow-phase", Json(phase));
    }
    CoachRoomContent content;
};

TEST_F(PhoneContent, BeginsWithAChampionSelectAndEndsInTheLobby) {
    // Left over from an earlier match, to see that the champion select clears it.
    content.quest = parsed(R"({"state": "available"})");
    pass_through({"Lobby", "Matchmaking", "ReadyCheck", "ChampSelect"});
    EXPECT_EQ(content.matches, 1u);
    EXPECT_TRUE(content.quest.empty());
    // The role is shown as SUPPORT and the time rounded to whole seconds, 61.6 to 62.
    hear_text("quest-runtime-state-update", R"({"state": "available", "role": "UTILITY", "gameTime": 61.6})");
    hear_text("live-guidance-update", R"({"title": "Ward", "statusBubble": {"tone": "Yellow ", "text": "Wait"}})");
    pass_through({"InProgress", "EndOfGame"});
    EXPECT_EQ(content.match, parsed(R"({"gameTimeSec": 62, "phase": "EndOfGame", "role": "SUPPORT"})"));
    EXPECT_FALSE(content.has_ended());
    EXPECT_FALSE(content.guidance.is_null());
    // EndOfGame alone hasn't ended the match; the return to the lobby does. This channel tells
    // phases just as gameflow-phase does.
    EXPECT_TRUE(hear("game-phase", Json("Lobby")));
    // The same phase apart from its spaces, so nothing changes.
    EXPECT_FALSE(hear("game-phase", Json(" Lobby ")));
    EXPECT_TRUE(content.has_ended());
    EXPECT_TRUE(content.guidance.is_null());
    // Unlike the guidance, the tasks outlast the end of the match. The next champion select takes
    // them away.
    EXPECT_EQ(content.quest["state"], Json("available"));
}

TEST_F(PhoneContent, OpenedBetweenTwoMatchesItIsThereForTheNextOne) {
    const Json analysis = parsed(R"({"master_plan": {"global_win_condition": "Fight at dragon"}})");
    for (const GamePhase now : {GamePhase::lobby, GamePhase::end_of_game}) {
        pass_through({"ChampSelect", "InProgress"});
        hear_text("quest-runtime-state-update", R"({"state": "available", "role": "UTILITY", "gameTime": 61.6})");
        hear("algo-result", analysis);
        // The analysis and plan handed in belong to a match that is over. Outside a match they are
        // left out, and what the content held is emptied down to the phase.
        refresh_coach_room_content(content, {.phase = now, .client = {}, .analysis = analysis, .plan = analysis},
                                   now_ms);
        EXPECT_FALSE(content.has_ended());
        EXPECT_EQ(content.match, Json::object({{"phase", game_phase_label(now)}}));
        EXPECT_TRUE(content.strategy.empty() && content.quest.empty() && content.mainline.empty());
        // Coming to the lobby ends nothing, as the refresh has forgotten the match before.
        pass_through({"None", "Lobby"});
        EXPECT_FALSE(content.has_ended());
    }
    pass_through({"ChampSelect", "InProgress"});
    // A refresh during a match keeps it going, so the lobby that follows does end it.
    refresh_coach_room_content(content, {.phase = GamePhase::in_progress, .client = {}, .analysis = {}, .plan = {}},
                               now_ms);
    pass_through({"Lobby"});
    EXPECT_TRUE(content.has_ended());
}

TEST_F(PhoneContent, KeepsTheStrategyWhenTheDraftIsOver) {
    const Json expected = parsed(R"({"headline": "Fight at dragon", "winCondition": "Fight at dragon"})");
    const std::string_view analysis = R"({"master_plan": {"global_win_condition": "Fight at dragon"}})";
    EXPECT_TRUE(hear_text("algo-result", analysis));
    // The same analysis again is no change, and a null one takes nothing away. A new champion
    // select is what clears the strategy.
    EXPECT_FALSE(hear_text("algo-result", analysis));
    EXPECT_FALSE(hear("algo-result", Json()));
    EXPECT_EQ(content.strategy, expected);
    pass_through({"ChampSelect"});
    EXPECT_TRUE(content.strategy.empty());
}

TEST_F(PhoneContent, ShowsATipForAsLongAsTheOverlayWithinBounds) {
    struct Case {
        const char* card;
        std::uint64_t from, until;
    };
    // A tip lasts 10 s unless it says otherwise, so 5000 gives 15,000. Durations are held between
    // 1 s and 180 s, a time below zero becomes 0, and a missing one becomes now.
    const Case cases[] = {{R"({"title": "x", "updatedAt": 5000})", 5000, 15'000},
                          {R"({"text": "x", "updatedAt": -5, "displayDurationMs": 500})", 0, 1000},
                          {R"({"title": "x", "displayDurationMs": 86400000})", now_ms, now_ms + 180'000}};
    for (const Case& c : cases) {
        const Json tip = live_guidance(parsed(c.card), now_ms);
        EXPECT_EQ(tip["createdAt"].as_u64(), c.from) << c.card;
        EXPECT_EQ(tip["expiresAt"].as_u64(), c.until) << c.card;
    }
    for (const char* hidden : {R"({"title": "x", "show": false})", R"({"title": "x", "shouldDisplay": false})", "{}"})
        EXPECT_TRUE(live_guidance(parsed(hidden), now_ms).is_null()) << hidden;
    // The text "false" isn't the boolean and hides nothing.
    EXPECT_FALSE(live_guidance(parsed(R"({"title": "x", "shouldDisplay": "false"})"), now_ms).is_null());
}

TEST_F(PhoneContent, TakesThePlanFromTheTasksUntilThereIsOne) {
    const char* tasks = R"({"state": "available", "selectedTaskId": "b", "tasksById": {
        "a": {"name": "Farm"}, "b": {"name": "Ward", "detail": {"methodText": ["River"]}, "reasons": ["Safer"]}}})";
    // Announces a plan that isn't there yet, so the selected task stands in: its methodText gives
    // the steps and its reasons the boundary.
    const char* pending = R"({"ready": false, "mainlineGeneration": 3, "openingBrief": null})";
    hear_text("opening-brief-update", pending);
    hear_text("quest-runtime-state-update", tasks);
    EXPECT_EQ(content.mainline, parsed(R"({"boundary": "Safer", "phase": "", "steps": ["River"], "summary": "",
                                           "title": "Ward"})"));
    // Still no plan, so the one taken from the task stays.
    EXPECT_FALSE(hear_text("opening-brief-update", pending));
    hear_text("quest-runtime-state-update", R"({"selectedTaskId": "a", "tasksById": {"a": {"name": "Farm"}}})");
    EXPECT_EQ(content.mainline["title"], Json("Farm")) << "another task is selected";
    hear_text("opening-brief-update", R"({"mainlineGeneration": 3, "userVisible": {"mainlineTitle": "Roam"}})");
    // Once a real plan has come, the tasks no longer replace it.
    hear_text("quest-runtime-state-update", R"({"tasksById": {"a": {"name": "Farm"}}})");
    EXPECT_EQ(content.mainline["title"], Json("Roam"));
}

TEST_F(PhoneContent, KeepsThePlanUntilThereIsAnotherOrAnotherMatch) {
    EXPECT_TRUE(hear_text("opening-brief-update", R"({"ready": true, "phase": "opening", "mainlineGeneration": 3,
        "openingBrief": {"title": "Roam"}, "opening_brief": {"title": "Roam"}, "updatedAt": 5000})"));
    // A lesson for the same generation carries no plan and must not empty the one shown.
    const char* lesson = R"({"teachingOnly": true, "teachingQueue": {"cardId": "c1", "paragraphs": [{"id": "p1"}]},
                             "mainlineGeneration": 3, "nativeGameId": "7", "userRole": "MID", "updatedAt": 6000})";
    EXPECT_FALSE(hear_text("opening-brief-update", lesson));
    // A plan being made anew within generation 3 leaves the old one in place. With generation 4,
    // below, the old one has to go at once.
    EXPECT_FALSE(hear_text("opening-brief-update", R"({"ready": false, "phase": "mid", "mainlineGeneration": 3,
        "openingBrief": null, "openingBriefStatus": "generating", "updatedAt": 7000})"));
    EXPECT_EQ(content.mainline["title"], Json("Roam"));
    EXPECT_TRUE(hear_text("opening-brief-update", R"({"ready": false, "phase": "opening", "mainlineGeneration": 4,
        "openingBrief": null, "openingBriefStatus": "generating", "updatedAt": 8000})"));
    EXPECT_TRUE(content.mainline.empty());
}

TEST_F(PhoneContent, ShowsWhatThereIsToReadBesideTheStatus) {
    hear_text("live-guidance-update", R"({"show": true, "displayMode": "coach_notice", "primaryTip": "Ward"})");
    // With status_only the title is no text to read. The light changes and the tip from before
    // stays.
    EXPECT_TRUE(hear_text("live-guidance-update", R"({"show": true, "displayMode": "status_only", "title": "状态灯",
        "primaryTip": "", "statusBubble": {"tone": "go", "label": "Gank"}})"));
    EXPECT_EQ(content.guidance["primary"], Json("Ward"));
    EXPECT_EQ(content.guidance_light["tone"], Json("go"));
    // Hiding a status takes away the light alone; it takes a hidden coach_notice to remove the
    // tip.
    EXPECT_TRUE(hear_text("live-guidance-update", R"({"show": false, "shouldDisplay": false, "title": "状态灯",
        "displayMode": "status_only", "primaryTip": ""})"));
    EXPECT_EQ(content.guidance["primary"], Json("Ward"));
    EXPECT_TRUE(content.guidance_light.is_null());
    EXPECT_TRUE(hear_text("live-guidance-update", R"({"show": false, "displayMode": "coach_notice"})"));
    EXPECT_TRUE(content.guidance.is_null());
}

TEST_F(PhoneContent, TheTextOfOneReminderIsTakenAwayAlone) {
    hear_text("live-guidance-update", R"({"primaryTip": "Take Baron", "coachNoticeDecision": {"fireId": "fire-2"},
                                          "statusBubble": {"tone": "go", "label": "Gank"}})");
    // Names another reminder than the fireId of the one shown, so nothing changes. With the
    // matching id the text goes and the light stays.
    EXPECT_FALSE(hear_text("live-guidance-update", R"({"show": false, "clearReminderId": "fire-1"})"));
    EXPECT_EQ(content.guidance["primary"], Json("Take Baron"));
    EXPECT_TRUE(hear_text("live-guidance-update", R"({"show": false, "clearReminderId": "fire-2"})"));
    EXPECT_TRUE(content.guidance.is_null());
    EXPECT_EQ(content.guidance_light["tone"], Json("go"));
}

TEST(PhoneTasks, StandInTheirOrderAndCarryTheirProgress) {
    // Tasks without a displayOrder come last, and "d" is dropped for want of a name although its
    // order is 0. The text "3" is read as a number, while "yes" is no boolean and becomes null.
    // The record with nothing but a time is left out.
    const Json quest = build_quest_section(parsed(R"({"tasksById": {
        "a": {"name": "Last"}, "b": {"name": "Second", "displayOrder": 2}, "d": {"displayOrder": 0},
        "c": {"name": "First", "displayOrder": 1, "progress": {"current": "3", "target": 5, "completed": "yes"},
              "scoreBreakdown": [{"label": "Plate", "scorePoints": 4, "gameTime": 300.4}, {"gameTime": 1}]}}})"));
    EXPECT_EQ(quest["tasks"], parsed(R"([
        {"name": "First", "taskId": "c", "progress": {"completed": null, "current": 3.0, "target": 5.0},
         "recentRecords": [{"gameTimeSec": 300, "label": "Plate", "scorePoints": 4.0}]},
        {"name": "Second", "taskId": "b"}, {"name": "Last", "taskId": "a"}])"));
}

TEST(PhoneStrategy, FindsOneFactUnderItsManyNames) {
    struct Case {
        const char *analysis, *member, *expected;
    };
    // Each case puts one fact under a different name or shape. A bare number in the comparison
    // counts as ours, with null for the enemy. Lanes come out with TOP before MID whatever their
    // order, "bot" becomes ADC, an empty lane is dropped, and a risk that repeats the state isn't
    // said twice.
    const Case cases[] = {
        {R"({"dashboard": {"team_strategy": {"title": " Dive ", "threats": []}}})", "headline", R"("Dive")"},
        {R"({"strategies": {"early": [{"action": "Gank", "do": ["a"], "action_details": [{"text": "b"}]}], "mid": []}})",
         "execution",
         R"([{"label": "前期", "phase": "early", "steps": ["a", "b"], "summary": "Gank", "title": "Gank"}])"},
        {R"({"team_strategy": {"roles": {"jungle": "Path to bot"}}})", "roles",
         R"([{"role": "JUNGLE", "summary": "Path to bot"}])"},
        {R"({"composition_comparison": {"peel": 0.7, "burst": {"ally": 1, "theirs": "2"}}})", "comparison",
         R"([{"enemy": 2.0, "key": "burst", "label": "爆发", "ours": 1.0},
             {"enemy": null, "key": "peel", "label": "保护", "ours": 0.7}])"},
        {R"({"overview": {"core_chain": "Lulu + Jinx"}})", "synergyChains",
         R"([{"summary": "Lulu + Jinx", "title": "核心配合"}])"},
        {R"({"match_forecast": {"lanes": {"MID": {"matchup_wr": 48}, "TOP": {"state": "even"}}}})", "lanes",
         R"([{"role": "TOP", "summary": "even"}, {"role": "MID", "winRate": 48.0}])"},
        {R"({"match_forecast": {"lanes": [{"lane": "bot", "state": "even", "risk": "even", "myKey": "Jinx"}, {}]}})",
         "lanes", R"([{"allyHero": {"key": "Jinx"}, "role": "ADC", "summary": "even"}])"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(build_strategy_section(parsed(c.analysis))[c.member], parsed(c.expected)) << c.analysis;
    // A list at the top level is no analysis and gives an empty section.
    EXPECT_TRUE(build_strategy_section(parsed(R"(["x"])")).empty());
}

TEST(PhoneStrategy, DrawsStrengthOverTimeFromEveryFormOfACurve) {
    struct Case {
        const char* curve;
        std::vector<std::int64_t> ours;
    };
    // One scale is chosen for the whole curve: up to 1 it is multiplied by 100, up to 10 by 10,
    // and above that left alone. So 4, 6, 12 stay as they are, while 3, 5, 7 become 30, 50, 70.
    // Labels put the phases in order whatever their position. Four unlabelled points become three:
    // bare numbers give the first, second and last, scores the first, third and last.
    const Case cases[] = {
        {"[0.2, 0.5, 0.9, 0.4]", {20, 50, 40}},
        {R"({"early": 4, "mid": 6, "late": 12})", {4, 6, 12}},
        {R"({"my": [3, 5, 7]})", {30, 50, 70}},
        {R"([{"label": "后期", "score": 90}, {"phase": "Early", "score": 20}, {"key": "mid", "score": 50}])",
         {20, 50, 90}},
        {R"([{"score": 1}, {"score": 2}, {"score": 3}, {"score": 4}])", {10, 30, 40}}};
    for (const Case& c : cases) {
        const Json section =
            build_strategy_section(Json::object({{"overview", Json::object({{"power_curve", parsed(c.curve)}})}}));
        std::vector<std::int64_t> ours;
        // A phase without a number shows up as -1, so it fails the comparison and doesn't just go
        // missing.
        for (const Json& phase : section["phaseStrength"].items()) ours.push_back(phase["ours"].as_i64().value_or(-1));
        EXPECT_EQ(ours, c.ours) << c.curve;
    }
}

}
}
