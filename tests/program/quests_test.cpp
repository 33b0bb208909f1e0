/*
 * Plays a scripted match to the running program and follows the player's tasks from the backend's
 * plan to the overlay. The fixture starts the program, a game window and a socket listener, then
 * the match; tests read the state from socket messages and the text from the overlay's page.
 * Backend answers are scripted before begin is called, because the program may ask for them as
 * soon as the match runs.
 */
#include <gmock/gmock.h>
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

namespace tarnivel::test {
namespace {

// An English player in the middle, five minutes into his match
struct QuestsOfAMatch : CoachedMatch {
    // Filled by begin, not by the constructor, so a test can script its backend first. They are
    // destroyed in reverse order: listener and window are gone before the program.
    std::unique_ptr<StartedProgram> program;
    std::optional<ScriptedGameWindow> window;
    std::optional<SocketListener> listener;

    void begin(double game_time = 300) {
        program.reset(new StartedProgram(start(parsed(R"({"clientLocale": "en-US"})"))));
        program->wait_for_main_window();
        setenv("DISPLAY", display.name().c_str(), 1);
        window.emplace(Bounds{0, 0, 1280, 720}, display.name());
        // Listening starts before the match does, so the messages of its beginning find a
        // listener.
        listener.emplace();
        begin_match();
        play(story_at(game_time));
    }

    // Reads past updates until the member has the value and drops those before it, so a different
    // value in between isn't a failure. The member is a JSON pointer with its leading slash, such
    // as /unavailable/reason.
    Json state_with(std::string_view member, const Json& value) {
        Json state = listener->next("QUEST_RUNTIME_STATE_UPDATE");
        while (state.at_pointer(member) != value) state = listener->next("QUEST_RUNTIME_STATE_UPDATE");
        return state;
    }
    std::string quest_log() {
        // The ?. gives undefined while the log isn't on the page, so this waits for the log to
        // appear before its text is used.
        const Json text =
            program->wait_until("overlay-main", "document.querySelector('[data-surface=quest-log]')?.innerText");
        return std::string(*text.as_text());
    }
};

// No backend is scripted here, so the plan can't be had; role and game are still told along with
// the reason.
TEST_F(QuestsOfAMatch, SaysWhyThereAreNoTasks) {
    begin();
    const Json state = state_with("/unavailable/reason", "backend_unavailable");
    EXPECT_EQ(state["state"], Json("unavailable"));
    EXPECT_EQ(state["role"], Json("MID"));
    EXPECT_EQ(state["gameId"], Json(7001));
    EXPECT_THAT(quest_log(), testing::HasSubstr("Tasks can't be loaded"));
}

TEST_F(QuestsOfAMatch, ShowsTheTasksOfThePlanAndWhatTheyAreAbout) {
    ScriptedBackend backend;
    constexpr std::string_view request = "POST /api/coach/quest-plan";
    backend.answer(request, parsed(R"({
        "schemaVersion": "quest_plan_v1", "planId": "p1", "role": "MID", "locale": "en-US",
        "phaseGroups": [{"phaseId": "early_plan", "activeTaskIds": ["farm"]}],
        "tasksById": {"farm": {"taskId": "farm", "name": "Farm", "generatedReason": ["Syndra wins early trades"]}},
        "openingTaskBrief": {"schemaVersion": "quest_opening_task_brief_v1", "text": "Farm to six",
                             "primaryTaskIds": ["farm"]}})"));
    begin();
    const Json state = state_with("/state", "available");
    EXPECT_EQ(state["selectedTaskId"], Json("farm"));
    EXPECT_EQ(state["planId"], Json("p1"));
    // Kept by name, because the iterator found next points into it and is still read when the body
    // is checked.
    const auto seen = backend.seen();
    const auto asked =
        std::ranges::find_if(seen, [](const ServerRequest& each) { return each.path().ends_with("/quest-plan"); });
    ASSERT_NE(asked, seen.end());
    EXPECT_EQ(parsed(asked->body)["locale"], Json("en-US"));
    // The tasks are there a moment earlier.
    program->wait_until("overlay-main",
                        "document.querySelector('[data-surface=quest-log]')?.innerText.includes('Game focus')");
    EXPECT_THAT(quest_log(),
                testing::AllOf(testing::HasSubstr("Farm to six"), testing::HasSubstr("Syndra wins early trades")));
    // The opening text, Farm to six, contains Farm too, so finding that word alone proves nothing;
    // Game focus must have gone from the log as well.
    program->wait_until("overlay-main", R"((() => {
        const log = document.querySelector("[data-surface=quest-log]")?.innerText;
        return log && !log.includes("Game focus") && log.includes("Farm"); // what there is to do, once that is read
    })())");
    EXPECT_EQ(program->evaluate("overlay-main", R"(/[\u4e00-\u9fff]/.test(document.body.innerText))"), Json(false))
        << "an English player reads no Chinese: " << quest_log();
    EXPECT_EQ(backend.times_seen(request), 1);

    // How the first part of the match went is said as it ends, and stays on the match's page.
    play(story_at(841));
    program->wait_until("overlay-main",
                        "document.querySelector('[data-surface=quest-log]')?.innerText.includes('Early tasks: ')");
    // Polled, since the overlay's line and the stored history needn't appear at the same moment.
    EXPECT_TRUE(eventually([&] {
        const Json told = program->invoke("main", "mainline_teaching_get_history", parsed(R"({"gameId": 7001})"));
        return told["questPhases"]["early_plan"]["tasks"][0]["name"] == Json("Farm");
    }));
}

TEST_F(QuestsOfAMatch, ATipComesInTimeForTheTaskAtTheDragon) {
    ScriptedBackend backend;
    constexpr std::string_view tips = "POST /api/coach/realtime-tip";
    // Held because the answer has to carry back the reminderDecision of the request, which isn't
    // known until the request is here.
    backend.hold(tips);
    backend.answer("POST /api/coach/quest-plan", parsed(R"({
        "schemaVersion": "quest_plan_v1", "planId": "p1", "role": "MID", "locale": "en-US",
        "phaseGroups": [{"phaseId": "early_plan", "activeTaskIds": ["early_resources"]}],
        "tasksById": {"early_resources": {"taskId": "early_resources", "name": "Dragon", "resourceMode": "chain"}}})"));
    begin(262);
    ASSERT_TRUE(backend.wait_for(tips));
    const auto seen = backend.seen();
    const auto request =
        std::ranges::find_if(seen, [](const ServerRequest& each) { return each.path().ends_with("/realtime-tip"); });
    const Json asked = parsed(request->body);
    EXPECT_EQ(asked["trigger"], Json("resource_preparation_reminder"));
    EXPECT_EQ(asked["locale"], Json("en-US"));
    // The page may still be loading, and then nobody would hear of the tip.
    program->wait_until("overlay-main", "document.querySelector('[data-surface]') !== null");
    backend.answer(tips, Json::object({{"tip", Json::object({{"primaryTip", "Push, then ward the dragon"},
                                                             {"reminderDecision", asked["reminderDecision"]}})}}));
    program->wait_until("overlay-main",
                        "document.querySelector('.guidance')?.innerText.includes('Push, then ward the dragon')");
}

}
}
