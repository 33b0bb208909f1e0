/*
 * Runs the quest stage tick by tick and checks the states it sends to windows, the plan requests
 * it makes and the points it gives. A tick may start a request whose answer arrives beside the
 * test and is told by a later tick, so tests advance the clock and run again. run turns the news
 * of one tick into a list of reasons and keeps the last state in told and the opening briefs in
 * briefs. Tests that need a certain plan write it straight into the live state and mark a request
 * as under way, which keeps the stage from asking for another.
 */
#include "coach/runtime/quests/quest_stage.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/runtime/running_coach.hpp"
#include "services/settings/release_channel.hpp"
#include "services/sidecar/lane_pressure.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const Json lanes = parsed(R"({"TOP": "Ornn", "JUNGLE": "Vi", "MID": "Ahri", "ADC": "Jinx", "SUPPORT": "Lulu"})");

struct QuestStageTest : testing::Test {
    RunningCoach coach;
    QuestStageTest() { know_lanes(); }

    void know_lanes() {
        // Both teams' lanes must be known before a plan is asked for. The two teams are alike
        // here, so Ahri faces Ahri until a test changes that.
        coach.client_context = Json::object({{"myLaneAssignments", lanes}, {"enemyLaneAssignments", lanes}});
    }
    // What everybody was told after this tick: the states' reasons
    std::vector<std::string> run() {
        run_quest_stage(coach.services, coach.live, coach.tick(), [this] { ++settled; });
        std::vector<std::string> reasons;
        for (const std::string& news : coach.news()) {
            // A line of news is a topic followed by its record, so the record starts at the first
            // brace.
            const Json record = parsed(news.substr(news.find('{')));
            if (news.starts_with("quest-opening-brief-update ")) briefs.push_back(record);
            if (!news.starts_with("quest-runtime-state-update ")) continue;
            told = record;
            // A state with tasks has no reason and is listed as "none"; an empty list means that
            // no state was sent at all.
            reasons.emplace_back(told["unavailable"]["reason"].as_text().value_or("none"));
        }
        return reasons;
    }
    int times_asked() const { return coach.http.times_seen(request); }

    const std::string request = "POST " + settings::compiled_api_base_url() + "/api/coach/quest-plan";
    Json told;
    std::vector<Json> briefs;
    // Counts the calls of the callback given to the stage. It is atomic because a request can end
    // while the test's own thread is still in the tick.
    std::atomic<int> settled = 0;
};

TEST_F(QuestStageTest, SaysWhyThereAreNoTasksAndAsksAgainAfterAWhile) {
    EXPECT_THAT(run(), ElementsAre(testing::AnyOf("missing_fact_pack", "backend_unavailable")))
        << "the request may fail before the tick ends";
    EXPECT_EQ(times_asked(), 1);
    coach.clock.advance(3s);
    EXPECT_THAT(run(), ElementsAre("backend_unavailable"));
    EXPECT_EQ(told["role"], Json("MID"));
    EXPECT_EQ(told["gameId"], Json(7));
    coach.clock.advance(1s);
    EXPECT_THAT(run(), IsEmpty()) << "nothing new";
    // Now 2.5 seconds have passed since the last state was sent. It is sent again unchanged,
    // though after one second it wasn't.
    coach.clock.advance(1500ms);
    EXPECT_THAT(run(), ElementsAre("backend_unavailable")) << "for pages that came later";
    EXPECT_EQ(times_asked(), 1);
    // 3 + 1 + 1.5 + 9.5 seconds make 15 since the first request, and that is when the stage asks
    // again after a failure.
    coach.clock.advance(9500ms);
    run();
    EXPECT_EQ(times_asked(), 2);
}

TEST_F(QuestStageTest, NobodyIsAskedAboutAMatchThatIsntKnown) {
    coach.client_context = Json::object();
    EXPECT_THAT(run(), ElementsAre("missing_fact_pack"));
    know_lanes();
    // With the lanes known again, the role alone is what stops the request.
    coach.role = "UNKNOWN";
    EXPECT_THAT(run(), ElementsAre("unsupported_role"));
    EXPECT_EQ(times_asked(), 0);
}

TEST_F(QuestStageTest, APlanBringsItsTasksAndSaysOnceWhatTheyAreAbout) {
    const Json plan = parsed(R"({"schemaVersion": "quest_plan_v1", "planId": "p1", "role": "MID",
        "phaseGroups": [{"phaseId": "early_plan", "activeTaskIds": ["farm"]}],
        "tasksById": {"farm": {"taskId": "farm", "name": "Farm"}},
        "openingTaskBrief": {"schemaVersion": "quest_opening_task_brief_v1", "text": "Farm to six"}})");
    coach.http.answer(request, plan);
    // This tick sends the request; the state that has the answer in it is read from the tick three
    // seconds later.
    run();
    coach.clock.advance(3s);
    EXPECT_THAT(run(), ElementsAre("none"));
    EXPECT_EQ(told["selectedTaskId"], Json("farm"));
    ASSERT_EQ(briefs.size(), 1u);
    EXPECT_EQ(briefs[0]["text"], Json("Farm to six"));
    EXPECT_EQ(settled, 1);
    EXPECT_EQ(parsed(coach.http.seen().back().body)["role"], Json("MID"));

    // Other lanes call for another plan; while the first one's phase goes on, nothing more is said of it.
    coach.http.answer(request, changed(plan, R"({"planId": "p2"})"));
    // The enemy's middle lane changes from Ahri to Zed, which makes the stage ask again although
    // it already has a plan.
    coach.client_context.member("enemyLaneAssignments").set("MID", "Zed");
    run();
    EXPECT_EQ(coach.live.lock()->quests.current_quest_plan["planId"], Json("p2"));
    // The second plan carries the same opening brief, but its phase has been introduced already,
    // so the count stays at 1.
    EXPECT_EQ(briefs.size(), 1u);
}

TEST_F(QuestStageTest, AnAnswerForAMatchThatWasLeftChangesNothing) {
    // The answer is held back so that the match can be left while the request is still open.
    coach.http.hold(request);
    run_quest_stage(coach.services, coach.live, coach.tick(), [this] { ++settled; });
    // The request must have gone out before the ticket is reset; a reset before that would leave
    // no late answer to test.
    ASSERT_TRUE(coach.http.wait_for(request));
    // Resetting the ticket makes the open request out of date. Its result then neither calls back,
    // nor marks a failure, nor writes to the log.
    reset_quest_plan_ticket(coach.live.lock()->quests.plan_request_generation);
    coach.finish_tasks();
    EXPECT_EQ(settled, 0);
    EXPECT_FALSE(coach.live.lock()->quests.last_plan_request_failed);
    EXPECT_EQ(coach.log.count("quest plan request failed"), 0);
}

TEST_F(QuestStageTest, APlanMustFitTheRoleAndTheTime) {
    struct Case {
        const char* name;
        const char* role;
        std::string_view phase;
        double game_time;
        const char* reason;
    };
    // An early plan holds until just before 840 seconds: 839.9 passes and 840 is expired. A later
    // plan at 300 seconds isn't expired but early, which has its own reason, and a plan for
    // another role counts as no plan.
    const Case cases[] = {
        {"an early plan in time", "MID", early_plan, 839.9, "none"},
        {"an early plan too late", "MID", early_plan, 840, "phase_expired"},
        {"a late plan too early", "MID", post_laning_plan, 300, "insufficient_runtime_data"},
        {"another role's", "SUPPORT", early_plan, 300, "missing_fact_pack"},
    };
    for (const Case& c : cases) {
        // Replaces the whole quest state, so nothing that an earlier case left behind can affect
        // this one. The flag for the open request is lost with it and must be set again.
        coach.live.lock()->quests = {
            .current_quest_plan = parsed(fmt::format(
                R"({{"schemaVersion": "quest_plan_v1", "role": "{}", "tasksById": {{"a": {{}}}},
                                              "phaseGroups": [{{"phaseId": "{}", "activeTaskIds": ["a"]}}]}})",
                c.role, c.phase))};
        coach.live.lock()->quests.plan_request_in_flight = true;  // so that nothing changes during the tick
        coach.game_time = c.game_time;
        EXPECT_THAT(run(), ElementsAre(c.reason)) << c.name;
    }
    // A plan can itself say why it is unavailable; its reason is passed on without the spaces
    // around it.
    coach.live.lock()->quests = {.current_quest_plan = parsed(R"({"unavailable": {"reason": " low_confidence "}})")};
    EXPECT_THAT(run(), ElementsAre("low_confidence"));
}

TEST_F(QuestStageTest, ALanerIsGivenPointsForHowHisLaneStands) {
    coach.game_time = 245;  // the dragon is about to appear
    coach.snapshot.set("activePlayer", parsed(R"({"riotId": "Me#1"})"));
    // The player leads his opponent by ten creeps. The first check below shows that this lead
    // alone earns nothing.
    coach.snapshot.set("allPlayers", parsed(R"([
        {"riotId": "Me#1", "team": "ORDER", "position": "MIDDLE", "scores": {"creepScore": 40}},
        {"riotId": "Foe#1", "team": "CHAOS", "position": "MIDDLE", "scores": {"creepScore": 30}}])"));
    {
        // The block gives the lock back before run, since the stage needs the same live state.
        const auto state = coach.live.lock();
        state->quests.current_quest_plan = parsed(R"({"schemaVersion": "quest_plan_v1", "role": "MID",
            "phaseGroups": [{"phaseId": "early_plan", "activeTaskIds": ["mid_not_behind"]}],
            "tasksById": {"mid_not_behind": {"taskId": "mid_not_behind",
                                             "completionMethods": [{"id": "mid_lead_resource_window"}]}}})");
        state->quests.plan_request_in_flight = true;  // so that nothing changes during the tick
    }
    const auto earned = [&] {
        run();
        return told["tasksById"]["mid_not_behind"]["rawScore"];
    };
    EXPECT_EQ(earned(), Json(0)) << "nobody has seen the lane";
    // The pressing lane was the missing half: with the same ten creeps ahead, the score goes from
    // 0 to 3.
    sidecar::record_lane_pressure_sample(coach.services.sidecar.core().state.lock()->lane_pressure,
                                         coach.clock.unix_ms_u64(), "1",
                                         parsed(R"({"mid": {"is_ally_pressing": true, "confidence": 0.9}})"));
    EXPECT_EQ(earned(), Json(3));
}

TEST_F(QuestStageTest, ALanerIsGivenPointsForPressedSideLanesAfterLaning) {
    // Inside the task's window of 840 to 1500 seconds, and late enough for a plan of the later
    // phase.
    coach.game_time = 1300;
    coach.client_context.set("selfPosition", parsed(R"({"region": "dragon pit"})"));
    {
        const auto state = coach.live.lock();
        state->quests.current_quest_plan = parsed(R"({"schemaVersion": "quest_plan_v1", "role": "MID",
            "phaseGroups": [{"phaseId": "post_laning_plan", "activeTaskIds": ["sidewave_care"]}],
            "tasksById": {"sidewave_care": {"taskId": "sidewave_care",
                                            "activeWindow": {"startSec": 840, "endSec": 1500}}}})");
        state->quests.plan_request_in_flight = true;  // so that nothing changes during the tick
    }
    // Two samples of the same moment that differ in their frame id alone. The enemy presses the
    // bottom lane while the player stands at the dragon pit.
    for (const char* frame : {"1", "2"})
        sidecar::record_lane_pressure_sample(coach.services.sidecar.core().state.lock()->lane_pressure,
                                             coach.clock.unix_ms_u64(), frame,
                                             parsed(R"({"bot": {"is_enemy_pressing": true, "confidence": 0.9}})"));
    run();
    EXPECT_EQ(told["tasksById"]["sidewave_care"]["rawScore"], Json(1));
}

TEST_F(QuestStageTest, TheRoleInFightsGoesAlongInItsOwnMatchOnly) {
    // The running match is game 7, so the profile made for game 8 is left out.
    for (const auto& [game, is_told] : {std::pair(7, true), std::pair(8, false)}) {
        coach.live.lock()->quests = {.teamfight_role_profile = parsed(fmt::format(
                                         R"({{"schemaVersion": "teamfight_role_profile_v1", "state": "available",
                                              "gameId": "{}", "role": "MID"}})",
                                         game))};
        run();
        EXPECT_EQ(told.contains("teamfightRoleProfile"), is_told) << game;
        // The profile is added just to what is sent. The stored state stays without it in both
        // cases.
        EXPECT_FALSE(coach.live.lock()->quests.last_quest_state->contains("teamfightRoleProfile"));
    }
}

TEST(QuestCapture, DevelopersFindTheMatchInTheirFolder) {
    const test::TemporaryFolder folder;
    // Set before the coach is made, so that the coach finds the temporary folder from the start;
    // being declared earlier, both also outlive it.
    const test::Variable roaming("APPDATA", folder.path().string());
    RunningCoach coach(R"({"minimapDebugOverlay": {"debugModeEnabled": true, "questRawCaptureEnabled": true}})");
    // The debug switches are set together with a session that the server has confirmed as a
    // tester's.
    coach.settings
        .store_setting_value("authSession", parsed(R"({"token": "t", "authorityVerified": true, "tester": true,
                                                       "authoritySource": "server_users_me"})"))
        .value();
    coach.snapshot.set("events", parsed(R"({"Events": [{"EventID": 0, "EventName": "GameStart", "EventTime": 0}]})"));
    run_quest_stage(coach.services, coach.live, coach.tick(), [] {});
    // Waits for background work, so that the files are there before the folder is searched.
    coach.finish_tasks();

    std::vector<std::string> files;
    // Keeps the files that lie directly in a folder named after the game id, wherever in the tree
    // that folder is.
    for (const auto& entry : fs::recursive_directory_iterator(folder.path()))
        if (entry.path().parent_path().filename() == "7") files.push_back(entry.path().filename());
    EXPECT_THAT(files, testing::IsSupersetOf({"quest_runtime_trace.ndjson", "raw_live_client_events.ndjson",
                                              "quest_runtime_state_final.json"}));
}

}
}
