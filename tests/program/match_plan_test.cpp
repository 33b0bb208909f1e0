/*
 * Has a scripted backend answer, hold back or refuse the request for a plan, or leaves the backend
 * out, and follows the result on the socket, in the overlay and in the requests that arrived. Game
 * time decides when the program asks: one request has to do up to 839 seconds, and at 840 the next
 * is due. The lesson has a request of its own, and its paragraphs and situations have to reach the
 * player too. Where there is a backend, it is made and scripted before the program starts.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// The plan that the backend makes for a match, as the player sees it.
namespace tarnivel::test {
namespace {

constexpr std::string_view plans = "POST /api/coach/mainline";

struct MatchPlan : CoachedMatch {
    // Empty until begin_match_over makes the window, after the program's own. It then stays for
    // the rest of the test.
    std::optional<ScriptedGameWindow> window;

    StartedProgram start() {
        // Due from 40 seconds on and stored in the settings, so it shows whether the coach still
        // speaks when there is no plan.
        const Json soon = stored_rule("r1", R"({"conditions": [{"kind": "at_time", "value": 40, "team": "my",
                                                               "position": "self", "compare": "gte"}]})");
        // The token is a text that can't turn up by chance, so the logs can be searched for it.
        return CoachedMatch::start(reminder_settings(soon, R"({
            "authSession": {"token": "the-players-secret", "user": "lena"},
            "activeVisualConfig": {"coachVoiceEnabled": true}})"));
    }
    // The game comes last, so that the player looks at it.
    void begin_match_over(StartedProgram& program) {
        program.wait_for_main_window();
        setenv("DISPLAY", display.name().c_str(), 1);
        window.emplace(Bounds{0, 0, 1280, 720}, display.name());
        begin_match();
    }
    // The line is put into a JavaScript string in single quotes, so it must contain neither such a
    // quote nor a backslash. As long as the overlay has no plan, the condition is simply false.
    static void wait_for_line(StartedProgram& program, std::string_view line) {
        program.wait_until("overlay-main",
                           fmt::format("document.querySelector('.plan')?.innerText.trim() === '{}'", line));
    }
};

TEST_F(MatchPlan, IsMissedWhereNobodyAnswers) {
    StartedProgram program = start();
    // The comma operator waits for main_ready before the listener is made, as it needs a program
    // to connect to. The match begins only afterwards, so the listener is there for its first
    // update.
    SocketListener listener = (program.wait_for("main_ready"), SocketListener());
    begin_match_over(program);
    game.show(story_at(30));
    // The order counts: the player is first told that a plan is being made, then that there is
    // none.
    EXPECT_EQ(listener.next("OPENING_BRIEF_UPDATE")["openingBriefStatus"], Json("generating"));
    EXPECT_EQ(listener.next("OPENING_BRIEF_UPDATE")["openingBriefStatus"], Json("unavailable"));
    wait_for_line(program, "No plan for this match yet");

    play(story_at(41));
    while (listener.next("LIVE_GUIDANCE_UPDATE")["coachNoticeDecision"]["ruleId"] != Json("r1")) {
    }
    for (const auto& file : fs::recursive_directory_iterator(profile.data_folder() / "logs")) {
        const std::string log = read_file(file.path()).value_or("");
        EXPECT_THAT(log, testing::Not(testing::HasSubstr("the-players-secret")));
    }
}

TEST_F(MatchPlan, IsShownAndHoldsForThePhase) {
    ScriptedBackend backend;
    // Held back until the test has seen the request, so that the plan can't arrive before the test
    // is ready for it.
    backend.hold(plans);
    StartedProgram program = start();
    SocketListener listener = (program.wait_for("main_ready"), SocketListener());
    begin_match_over(program);
    game.show(story_at(30));
    ASSERT_TRUE(backend.wait_for(plans));
    backend.answer(plans, parsed(R"({"opening_brief": {"title": "Farm to six"}})"));
    // Updates from before the answer aren't ready yet and are passed over.
    Json update = listener.next("OPENING_BRIEF_UPDATE");
    while (update["ready"] != Json(true)) update = listener.next("OPENING_BRIEF_UPDATE");
    EXPECT_EQ(update["generationMode"], Json("ai_generated"));
    wait_for_line(program, "Farm to six");

    const auto seen = backend.seen();
    // Compares the end of the path, so that the request for the lesson, which goes on with
    // /teaching, isn't taken for this one. The iterator points into seen, which has to live as
    // long as it is used.
    const auto request =
        std::ranges::find_if(seen, [](const ServerRequest& each) { return each.path().ends_with("/coach/mainline"); });
    const Json asked = parsed(request->body);
    EXPECT_EQ(asked["userRole"], Json("MID"));
    EXPECT_EQ(asked["model_type"], Json("chat"));
    EXPECT_EQ(asked["locale"], Json("en-US"));
    EXPECT_EQ(request->header("accept-language"), "en-US");
    // The phase changes at 14 minutes, which is 840 seconds: 839 must still do with the first
    // plan, 840 must ask for the second.
    play(story_at(839));
    EXPECT_EQ(backend.times_seen(plans), 1);
    play(story_at(840));
    EXPECT_TRUE(backend.wait_for(plans, 2));
}

TEST_F(MatchPlan, IsNotAskedForAgainWhereItIsRefused) {
    ScriptedBackend backend;
    // A refusal holds for the phase just as a plan does. Nothing is asked again up to 839 seconds,
    // but the next phase gets its own try.
    backend.answer(plans, Json::object(), 401);
    StartedProgram program = start();
    begin_match_over(program);
    play(story_at(30));
    ASSERT_TRUE(backend.wait_for(plans));
    play(story_at(839));
    EXPECT_EQ(backend.times_seen(plans), 1);
    play(story_at(840));
    ASSERT_TRUE(backend.wait_for(plans, 2));
}

TEST_F(MatchPlan, ItsLessonIsToldParagraphByParagraph) {
    ScriptedBackend backend;
    // The first paragraph is tied to levels 1 to 3, the second to no level. Both have to appear in
    // the overlay, in this order.
    backend.answer("POST /api/coach/mainline/teaching", parsed(R"({"source": "reviewed_lane", "available": true,
        "teachingQueue": {"cardId": "c1", "revision": "r1", "paragraphs": [
            {"id": "p1", "kind": "level", "levels": [1, 2, 3], "text": "Stay back", "voiceText": "Stay back"},
            {"id": "p2", "kind": "topic", "text": "Then push", "voiceText": "Then push"}]}})"));
    StartedProgram program = start();
    begin_match_over(program);
    play_on(30);
    for (const char* line : {"Stay back", "Then push"})
        program.wait_until("overlay-main",
                           fmt::format("document.querySelector('.guidance')?.innerText.includes('{}')", line));

    // The match's page tells later what was taught.
    EXPECT_TRUE(eventually([&] {
        const Json told = program.invoke("main", "mainline_teaching_get_history", parsed(R"({"gameId": 7001})"));
        // Exactly one delivery for each of the two paragraphs; a paragraph told twice would make
        // three. It is polled, since the history may be written a little after the overlay shows
        // the text.
        return std::ranges::count_if(told["events"].items(), [](const Json& event) {
                   return event["event"].as_text() == "delivered" && event["gameTime"].is_number();
               }) == 2;
    }));
}

// What the service teaches for a situation waits for it in the words of players.
TEST_F(MatchPlan, ASituationOfItsLessonIsToldWhenItComes) {
    ScriptedBackend backend;
    backend.answer("POST /api/coach/mainline/teaching", parsed(R"({"source": "reviewed_lane", "available": true,
        "teachingQueue": {"cardId": "c1", "revision": "r1", "champion": "Ahri", "paragraphs": [
            {"id": "p1", "kind": "level", "levels": [1, 2, 3], "text": "Stay back", "voiceText": "Stay back"}]},
        "situationReminders": [{"id": "mid-teach-1", "text": "Now look for a fight", "conditions": ["我到六级"]}]})"));
    StartedProgram program = start();
    SocketListener listener = (program.wait_for("main_ready"), SocketListener());
    begin_match_over(program);
    play(story_at(30));
    ASSERT_TRUE(backend.wait_for("POST /api/coach/mainline/teaching"));
    play(story_at(31));
    program.wait_until("overlay-main", "document.querySelector('.guidance')?.innerText.includes('Stay back')");
    play(story_at(370));
    play(story_at(376));
    // Other tips may come first and are passed over until the situation's own text arrives.
    while (listener.next("LIVE_GUIDANCE_UPDATE")["primaryTip"] != Json("Now look for a fight")) {
    }
}

}
}
