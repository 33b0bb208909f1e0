/*
 * Checks the player's champion pool from both ends: what the program sends to the backend as
 * heroPool, and the panel that shows the pool beside the League client's window. The fixture
 * stores a session and prepares the backend's preview before any test starts the program. The
 * panel test follows one drag from the pointer to the position in the settings file.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// The champions that the player is ready to play
namespace tarnivel::test {
namespace {

constexpr std::string_view preview = "POST /bp/pool-preview", panel = "overlay-bp-queue";

struct ChampionPool : testing::Test {
    ChampionPool() {
        profile.store_settings(parsed(R"({"authSession": {"token": "t"}, "clientLocale": "en-US"})"));
        backend.answer(preview, parsed(R"({"pool": [412], "bans": []})"));
    }

    // Polls all requests seen so far. The pool is compared as parsed JSON, so spacing in the body
    // doesn't matter.
    bool asks_for(std::string_view hero_pool) const {
        return eventually([&] {
            return std::ranges::any_of(backend.seen(), [&](const ServerRequest& request) {
                return request.path() == "/bp/pool-preview" && parsed(request.body)["heroPool"] == parsed(hero_pool);
            });
        });
    }

    Profile profile;
    Display display{1920, 1080};
    ScriptedLeagueClient client;
    ScriptedBackend backend;
};

TEST_F(ChampionPool, StaysWithThePlayer) {
    for (const bool is_first : {true, false}) {
        backend.answer(preview, Json::object());
        StartedProgram program(profile, display);
        program.wait_for("main_ready");
        // Each poll asks again and then looks at window.pool, which is filled only when an earlier
        // answer has arrived, so the first look normally finds nothing.
        program.wait_until("main",
                           "tarnivel.invoke('bp_pool_snapshot').then((v) => window.pool = v), window.pool?.enabled");
        // Only the first round saves; the second starts a new program on the same profile. Of 17,
        // 17, 0, 100000 and 1 the pool keeps 17 and 1 in that order, and the lane "utility" is
        // sent as "SUPPORT".
        if (is_first)
            program.invoke("main", "bp_pool_update",
                           parsed(R"({"action": "save", "lane": "utility", "heroes": [17, 17, 0, 100000, 1]})"));
        EXPECT_TRUE(asks_for(R"({"SUPPORT": [17, 1]})")) << is_first;
    }
}

TEST_F(ChampionPool, StandsBesideTheClient) {
    client.answer("/lol-lobby/v2/lobby", parsed(R"({"gameConfig": {"queueId": 420}, "isMatchmaking": true})"));
    StartedProgram program(profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"}}});
    program.wait_for_main_window();
    const ScriptedGameWindow window({100, 100, 1024, 576}, display.name(), "LeagueClientUxRender.exe");
    client.update(lcu::resource::gameflow_phase, "Matchmaking");
    ASSERT_TRUE(eventually([&] { return !program.evaluate_if_there(panel, "1").is_null(); }));
    const Json said = program.wait_until(panel, "document.querySelector('.pool')?.innerText");
    EXPECT_THAT(std::string(*said.as_text()), testing::HasSubstr("Champion pool"));
    // The client's right edge is at 100 + 1024 = 1124 and its top at 100, so the panel stands 12
    // to the right and 12 down. A screenX of 0 counts as not placed yet.
    EXPECT_EQ(program.wait_until(panel, "screenX && `${screenX} ${screenY}`"), Json("1136 112"));

    // Slowly, so that it is looked at while it is over the client's middle, where it may not stay.
    display.move_pointer(1160, 125);
    display.press();
    // The panel is gripped 1160 - 1136 = 24 from its left edge. The last step ends exactly at 44,
    // which leaves that edge at 44 - 24 = 20, the value expected in the settings and on the
    // screen.
    for (int x = 1160; x >= 44; x -= 12) {
        display.move_pointer(x, 125);
        ASSERT_TRUE(Scope().sleep(20ms));
    }
    display.release();
    // The file is read anew at each poll, and one that can't be read gives null.
    const auto saved_place = [&] {
        return read_json(profile.data_folder() / "settings.json").value_or(Json())["bpPoolQueuePosition"];
    };
    EXPECT_TRUE(eventually([&] { return saved_place()["x"] == Json(20.0); })) << saved_place().to_text();
    EXPECT_EQ(program.evaluate(panel, "screenX"), 20);

    program.evaluate(panel, "void document.querySelector('header button').click()");
    program.wait_until("main", "location.hash === '#/champions'");
}

}
}
