#include "coach/runtime/quests/quest_stage.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/runtime/running_coach.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const Json lanes = parsed(R"({"TOP": "Ornn", "JUNGLE": "Vi", "MID": "Ahri", "ADC": "Jinx", "SUPPORT": "Lulu"})");

struct QuestStageTest : testing::Test {
    RunningCoach coach;
    QuestStageTest() { know_lanes(); }

    void know_lanes() {
        coach.client_context = Json::object({{"myLaneAssignments", lanes}, {"enemyLaneAssignments", lanes}});
    }
    // What everybody was told after this tick: the states' reasons
    std::vector<std::string> run() {
        run_quest_stage(coach.services, coach.live, coach.tick());
        std::vector<std::string> reasons;
        for (const std::string& news : coach.news())
            if (news.starts_with("quest-runtime-state-update ")) {
                told = parsed(news.substr(news.find('{')));
                reasons.emplace_back(told["unavailable"]["reason"].as_text().value_or("none"));
            }
        return reasons;
    }
    Json told;
};

TEST_F(QuestStageTest, SaysWhyThereAreNoTasksAndAsksAgainAfterAWhile) {
    EXPECT_THAT(run(), ElementsAre(testing::AnyOf("missing_fact_pack", "backend_unavailable")))
        << "the request may fail before the tick ends";
    EXPECT_EQ(coach.log.count("quest plan request failed"), 1);
    coach.clock.advance(3s);
    EXPECT_THAT(run(), ElementsAre("backend_unavailable"));
    EXPECT_EQ(told["role"], Json("MID"));
    EXPECT_EQ(told["gameId"], Json(7));
    coach.clock.advance(1s);
    EXPECT_THAT(run(), IsEmpty()) << "nothing new";
    coach.clock.advance(1500ms);
    EXPECT_THAT(run(), ElementsAre("backend_unavailable")) << "for pages that came later";
    EXPECT_EQ(coach.log.count("quest plan request failed"), 1);
    coach.clock.advance(9500ms);
    run();
    EXPECT_EQ(coach.log.count("quest plan request failed"), 2);
}

TEST_F(QuestStageTest, NobodyIsAskedAboutAMatchThatIsntKnown) {
    coach.client_context = Json::object();
    EXPECT_THAT(run(), ElementsAre("missing_fact_pack"));
    know_lanes();
    coach.role = "UNKNOWN";
    EXPECT_THAT(run(), ElementsAre("unsupported_role"));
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
    const Case cases[] = {
        {"an early plan in time", "MID", early_plan, 839.9, "none"},
        {"an early plan too late", "MID", early_plan, 840, "phase_expired"},
        {"a late plan too early", "MID", post_laning_plan, 300, "insufficient_runtime_data"},
        {"another role's", "SUPPORT", early_plan, 300, "missing_fact_pack"},
    };
    for (const Case& c : cases) {
        coach.live.lock()->quests = {
            .current_quest_plan = parsed(fmt::format(
                R"({{"schemaVersion": "quest_plan_v1", "role": "{}", "tasksById": {{"a": {{}}}},
                                              "phaseGroups": [{{"phaseId": "{}", "activeTaskIds": ["a"]}}]}})",
                c.role, c.phase))};
        coach.live.lock()->quests.plan_request_in_flight = true;  // so that nothing changes during the tick
        coach.game_time = c.game_time;
        EXPECT_THAT(run(), ElementsAre(c.reason)) << c.name;
    }
    coach.live.lock()->quests = {.current_quest_plan = parsed(R"({"unavailable": {"reason": " low_confidence "}})")};
    EXPECT_THAT(run(), ElementsAre("low_confidence"));
}

TEST_F(QuestStageTest, TheRoleInFightsGoesAlongInItsOwnMatchOnly) {
    for (const auto& [game, is_told] : {std::pair(7, true), std::pair(8, false)}) {
        coach.live.lock()->quests = {.teamfight_role_profile = parsed(fmt::format(
                                         R"({{"schemaVersion": "teamfight_role_profile_v1", "state": "available",
                                              "gameId": "{}", "role": "MID"}})",
                                         game))};
        run();
        EXPECT_EQ(told.contains("teamfightRoleProfile"), is_told) << game;
        EXPECT_FALSE(coach.live.lock()->quests.last_quest_state.contains("teamfightRoleProfile"));
    }
}

TEST(QuestCapture, DevelopersFindTheMatchInTheirFolder) {
    const test::TemporaryFolder folder;
    const test::Variable roaming("APPDATA", folder.path().string());
    RunningCoach coach(R"({"minimapDebugOverlay": {"debugModeEnabled": true, "questRawCaptureEnabled": true}})");
    coach.settings
        .store_setting_value("authSession", parsed(R"({"token": "t", "authorityVerified": true, "tester": true,
                                                       "authoritySource": "server_users_me"})"))
        .value();
    coach.snapshot.set("events", parsed(R"({"Events": [{"EventID": 0, "EventName": "GameStart", "EventTime": 0}]})"));
    run_quest_stage(coach.services, coach.live, coach.tick());
    coach.finish_tasks();

    std::vector<std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder.path()))
        if (entry.path().parent_path().filename() == "7") files.push_back(entry.path().filename());
    EXPECT_THAT(files, testing::IsSupersetOf({"quest_runtime_trace.ndjson", "raw_live_client_events.ndjson",
                                              "quest_runtime_state_final.json"}));
}

}
}
