/*
 * Plays a draft and a whole match against a backend that answers with 404 and an error code unless
 * told otherwise, and then judges the program by what it left behind. The requests that the
 * backend recorded show how often each thing was asked for, and the log files show how much was
 * complained about. The overlay and the offer of reviews are checked too, since the lack should
 * not be shown to the player there.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "services/backend/endpoints.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// A service that has nothing but accounts, as the one for a single machine: whatever the program could ask it for
// during a match it asks for once, and stays calm.
namespace tarnivel::test {
namespace {

struct SmallService : CoachedMatch {
    // The log's lines of this level and above
    std::vector<std::string> warnings() const {
        std::vector<std::string> found;
        for (const auto& file : fs::recursive_directory_iterator(profile.data_folder() / "logs")) {
            // A file that can't be read counts as empty, so it adds no lines and doesn't end the
            // search.
            std::istringstream lines(read_file(file.path()).value_or(""));
            for (std::string line; std::getline(lines, line);)
                if (line.contains("WARN") || line.contains("ERROR")) found.push_back(line);
        }
        return found;
    }
    ScriptedBackend backend{{.status = 404,
                             .headers = {{"Content-Type", "application/json"}},
                             .body = Json::object({{"error", backend::not_offered}}).to_text()}};
};

TEST_F(SmallService, IsAskedOnceInAMatchForWhatItDoesNotHave) {
    StartedProgram program = start(reminder_settings(stored_rule()));
    program.wait_for_main_window();
    setenv("DISPLAY", display.name().c_str(), 1);
    client.update(lcu::resource::gameflow_phase, "ChampSelect");
    client.update(lcu::resource::champ_select_session, story_draft());
    // The draft is removed further down, so its question has to arrive first, or it could be
    // missing from the count.
    ASSERT_TRUE(backend.wait_for("POST /api/algo/realtime"));

    const ScriptedGameWindow window(Bounds{0, 0, 1280, 720}, display.name());
    client.remove(lcu::resource::champ_select_session);
    begin_match();
    game.show(story_at(10));
    program.wait_until("overlay-main", "document.readyState === 'complete'");
    // The match moves in steps of 90 seconds, at 20, 110, 200 and so on, which gives the program
    // many occasions to repeat a question.
    for (double time = 20; time < story_length; time += 90) play(story_at(time));
    EXPECT_EQ(program.evaluate("overlay-main", "document.body.innerText.includes('online service')"), Json(false))
        << "the settings of those panels say it, not the game";

    EXPECT_EQ(program.invoke("main", "reviews_offered")["offered"], false)
        << "nobody is offered what would only be refused";

    // Requests are counted by method and path together, so a GET and a POST to the same path are
    // two questions.
    std::map<std::string, int> asked;
    for (const ServerRequest& request : backend.seen()) ++asked[request.method + " " + std::string(request.path())];
    for (const auto& [question, times] : asked) EXPECT_LE(times, 2) << question;
    EXPECT_GE(asked.size(), 8u) << "the match asks for plans, tasks, lessons, prices and more";
    EXPECT_LE(warnings().size(), 20u) << fmt::format("{}", fmt::join(warnings(), "\n"));
}

}
}
