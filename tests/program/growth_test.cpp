/*
 * Plays a ranked match between a scripted game client and a scripted backend and checks what the
 * program tells the backend of it. The program first asks whether it may measure, and after the
 * match it sends one package for the account. The settings file holds a match as pending until the
 * backend has taken it, which carries it over a restart. The other tests sign out before the
 * match's records arrive, or forbid telemetry from the start.
 */
#include <gmock/gmock.h>
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/measured_match.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

// A ranked match, from champion select until the service knows what was measured of it
namespace tarnivel::test {
namespace {

namespace resource = lcu::resource;
using namespace telemetry::measured;
// Method and path together are the key under which the backend is given its answers and asked what
// it has seen.
constexpr std::string_view wanted = "GET /api/users/me/growth_observations",
                           told = "PUT /api/users/me/growth_observations";

struct Growth : CoachedMatch {
    ScriptedBackend backend;

    // Set before a test body runs, so the permission is ready by the time the program asks.
    Growth() { backend.answer(wanted, parsed(R"({"enabled": true, "max_bytes": 16384})")); }

    // Leads the client through the phases in the order a match has them: the draft is taken away
    // before the phase moves on to the start of the game. Needs a running program.
    void play_ranked_match() {
        client.update(resource::gameflow_phase, "ChampSelect");
        client.update(resource::champ_select_session, story_draft());
        Json session = story_session();
        session.set("phase", "GameStart");
        client.update(resource::gameflow_session, std::move(session));
        client.remove(resource::champ_select_session);
        client.update(resource::gameflow_phase, "GameStart");
        begin_match();
        play_on(600);
        ASSERT_TRUE(backend.wait_for(wanted));
        // The wait above shows that the question came in, not that the answer was taken up, so the
        // program gets some time for that.
        std::this_thread::sleep_for(5s);
    }
    // The records are laid out before the phase changes, so they are there when the program learns
    // of the end and asks for them.
    void end_match() {
        client.answer(resource::game_detail(7001), official_match());
        client.answer("/lol-match-history/v1/game-timelines/7001", official_timeline());
        client.update(resource::gameflow_phase, "EndOfGame");
    }
    // Bodies in the order the backend saw them. Method and account key both have to fit, so the
    // POST of client events is left out.
    std::vector<std::string> packages() {
        std::vector<std::string> bodies;
        for (const ServerRequest& request : backend.seen())
            if (request.method == "PUT" && request.query("accountKey") == "riot:p-1") bodies.push_back(request.body);
        return bodies;
    }
    // A settings file that cannot be read counts as pending, so a poll goes on instead of taking
    // it for a finished delivery.
    bool is_pending() const {
        const auto settings = read_json(profile.data_folder() / "settings.json");
        return !settings || !(*settings)["growthPendingOfficialV2"].empty();
    }
};

TEST_F(Growth, ARankedMatchIsMeasuredForThePlayersAccount) {
    backend.answer(told, Json::object());
    backend.answer("POST /api/client/events", Json::object());
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    play_ranked_match();
    end_match();
    ASSERT_TRUE(backend.wait_for(told));
    // The entry is removed some time after the package has arrived, hence the poll.
    EXPECT_TRUE(eventually([&] { return !is_pending(); }));
    EXPECT_THAT(packages(), testing::ElementsAre(official_package));
    const Json review =
        program.invoke("main", "postgame_get_payload_by_game_id", parsed(R"({"payload": {"gameId": 7001}})"));
    // Compared as text: 3.0 in the package has to read 3 here. The replacement works on the whole
    // text, so the expected package must not hold a number such as 1.05, which would become 15.
    EXPECT_EQ(review["payload"]["growth_role_observations_v2"].to_text(), replace_all(official_package, ".0", ""))
        << "a page writes numbers without their fraction";

    // Whether it could be used for training follows once its review can be made.
    std::string coverage;
    EXPECT_TRUE(eventually([&] {
        for (const ServerRequest& request : backend.seen())
            if (request.body.contains("training_match_coverage_v1")) coverage = request.body;
        return !coverage.empty();
    }));
    EXPECT_EQ(parsed(coverage)["meta"]["eligibility"], "eligible") << coverage;
    EXPECT_NE(parsed(coverage)["meta"]["context"], "unavailable") << coverage;
}

TEST_F(Growth, AnInterruptedMatchIsToldAfterTheNextStart) {
    // With a 503 the package arrives but is not accepted, so the match has to stay pending.
    backend.answer(told, Json::object(), 503);
    {
        StartedProgram program = start(Json::object());
        program.wait_for("main_ready");
        play_ranked_match();
        end_match();
        ASSERT_TRUE(backend.wait_for(told));
    }
    // Looked at after the block has ended the program, so this is what a next start finds on disk.
    EXPECT_TRUE(is_pending());
    // The first run may have tried more than once, so what counts is the one package added after
    // the restart.
    const std::size_t before = packages().size();
    backend.answer(told, Json::object());
    // The client has left the finished game, so the second start does not come upon its end.
    client.update(resource::gameflow_phase, "Lobby");
    // The settings are an argument of start, so those of the first run are read back and passed
    // on, with the pending match among them.
    const Json kept = read_json(profile.data_folder() / "settings.json").value();
    StartedProgram program = start(kept);
    ASSERT_TRUE(eventually([&] { return !is_pending(); }));
    ASSERT_EQ(packages().size(), before + 1);
    EXPECT_EQ(packages().back(), official_package);
}

TEST_F(Growth, WhoSignsOutMeanwhileTakesHisMatchWithHim) {
    backend.answer(told, Json::object());
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    play_ranked_match();
    // Holds the answer back, so that the sign-out falls between the program's request and the
    // match's details.
    client.hold(resource::game_detail(7001));
    client.update(resource::gameflow_phase, "EndOfGame");
    ASSERT_TRUE(client.wait_for("GET " + resource::game_detail(7001)));
    program.invoke("main", "auth_clear_session");
    client.answer("/lol-match-history/v1/game-timelines/7001", official_timeline());
    client.answer(resource::game_detail(7001), official_match());
    // That nothing arrives cannot be waited for, so a fixed time is given in which it could.
    std::this_thread::sleep_for(5s);
    EXPECT_THAT(packages(), testing::IsEmpty());
}

TEST_F(Growth, NothingIsToldOfWhoDoesNotAllowIt) {
    // The backend would still permit it, so it is the player's own setting that keeps the program
    // from even asking.
    StartedProgram program = start(parsed(R"({"recordingPreferences": {"telemetryEnabled": false}})"));
    program.wait_for("main_ready");
    client.update(resource::gameflow_phase, "ChampSelect");
    client.update(resource::champ_select_session, story_draft());
    begin_match();
    play(story_at(600));
    EXPECT_EQ(backend.times_seen(wanted), 0);
}

}
}
