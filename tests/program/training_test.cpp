/*
 * Plays two matches in which the same training goal is met and follows the goal from the draft to
 * the next tier. The fixture starts the program, waits for its main window and then listens to the
 * messages it sends out. A test accepts the goal in the draft, begins the match, shows the game at
 * chosen times and ends it; the helpers read the toasts from the listener and the streak from the
 * stored profile. The listener hands out messages in order, so a look at it uses up what it
 * passes.
 */
#include <gmock/gmock.h>
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

namespace tarnivel::test {
namespace {

namespace resource = lcu::resource;

// An English player who is offered training goals, as only this program offers them
struct Training : CoachedMatch {
    // Declared before the program, as is the backend: members are built in this order, and the
    // program needs both at its start.
    Variable offered{"TARNIVEL_TEST_TRAINING", "1"};
    ScriptedBackend backend;
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US", "overlayToggles":
                                              {"bp": true, "draftChallengeStandalone": true}})"));
    std::optional<SocketListener> listener;

    Training() {
        backend.answer("POST /api/client/events", Json::object());
        program.wait_for_main_window();
        listener.emplace();
    }

    // This also makes the goal the active one. Through streak_after() it thereby brings
    // "mid_lane_impact" back for the second match, after "mid_loss_control" was chosen during the
    // first.
    Json profile_of(std::string_view goal) {
        return program.invoke("main", "training_challenge_set_active",
                              Json::object({{"payload", Json::object({{"challengeId", goal}})}}));
    }

    void begin_draft(int game_id) {
        Json draft = story_draft();
        draft.set("gameId", game_id);
        client.update(resource::gameflow_phase, "ChampSelect");
        client.update(resource::champ_select_session, draft);
    }
    // He is asked on Home, and by a panel beside the League client.
    void accept(std::string_view window) {
        constexpr std::string_view buttons = "document.querySelectorAll('.growth-answers button, .answers button')";
        // The window may not be open yet, and the question is only there once it has its two
        // buttons. The first of them accepts.
        ASSERT_TRUE(
            eventually([&] { return program.evaluate_if_there(window, fmt::format("{}.length", buttons)) == 2; }));
        program.evaluate(window, fmt::format("{}[0].click()", buttons));
        program.wait_until(window, "document.body.innerText.includes('Recording starts when the game begins')");
    }

    // Toasts since the last look, until the tasks tell that the goal of this match is met
    int toasts_before_goal_of(int game_id) {
        for (int toasts = 0;;) {
            const Json message = listener->next();
            const Json &type = message["type"], &told = message["data"];
            if (type == "TRAINING_CHALLENGE_TOAST") ++toasts;
            // Other messages are passed over. An update about another match, or one without the
            // completed mark, does not end the count.
            if (type == "QUEST_RUNTIME_STATE_UPDATE" && told["gameId"] == game_id &&
                told.at_pointer("/trainingChallenge/progress/matchCompleted") == true)
                return toasts;
        }
    }

    void end_match() { client.update(resource::gameflow_phase, "EndOfGame"); }
    // Waits until the profile lists that many matches, since the result is stored some time after
    // the match ends.
    std::uint64_t streak_after(int matches, std::string_view tier) {
        Json found;
        EXPECT_TRUE(eventually([&] {
            found = profile_of("mid_lane_impact");
            return found["recentMatches"].size() == static_cast<std::size_t>(matches);
        }));
        EXPECT_EQ(found["tier"], tier);
        return found["tiers"][0]["currentStreak"].as_u64().value_or(0);
    }
};

TEST_F(Training, AGoalThatIsMetTwiceInARowLeadsToTheNextTier) {
    profile_of("mid_lane_impact");
    begin_draft(7001);
    accept("main");
    EXPECT_TRUE(eventually([&] {
        return std::ranges::any_of(backend.seen(), [](const ServerRequest& request) {
            // The text is searched first, so that only bodies with this event are parsed as JSON.
            return request.body.contains("training_match_decision_v1") &&
                   parsed(request.body)["meta"]["decision"] == "accepted";
        });
    })) << "the service knows how often that is so";
    begin_match(7001);
    play(story_at(400));  // the player has killed the enemy in the middle
    // The tasks tell of the goal before the toast does, so none is counted here and the toast is
    // still there for the next line.
    EXPECT_EQ(toasts_before_goal_of(7001), 0);
    const Json toast = listener->next("TRAINING_CHALLENGE_TOAST");
    EXPECT_EQ(toast["title"], "Goal met this game");
    EXPECT_EQ(toast["challengeId"], "mid_lane_impact");
    profile_of("mid_loss_control");  // for the next match
    play(story_at(850));
    end_match();
    Json profile_after;
    EXPECT_TRUE(eventually([&] {
        profile_after = program.invoke("main", "training_challenge_get_profile");
        return profile_after["weeklyHistory"]["matches"].size() == 1;
    }));
    EXPECT_EQ(profile_after["id"], "mid_loss_control") << "what he chose during the match";
    EXPECT_EQ(streak_after(1, "gold_plus"), 1);

    begin_draft(7002);
    accept("overlay-draft-challenge");
    begin_match(7002);
    play(story_at(400));
    EXPECT_EQ(toasts_before_goal_of(7002), 0) << "the first match had one toast";
    end_match();
    // One match met gives a streak of 1 in "gold_plus"; the second makes it 2 and moves the tier
    // to "emerald_plus".
    EXPECT_EQ(streak_after(2, "emerald_plus"), 2);
}

}
}
