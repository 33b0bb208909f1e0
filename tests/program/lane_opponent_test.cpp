/*
 * Runs a match from its 30th second and follows what is told of the lane opponent, first in socket
 * messages and then on the overlay's page. A thread shows the match with a moving clock, while the
 * test waits for the reference to appear, for the place of the abilities on the screen and for the
 * panels drawn from them. Settings, certificate and the client's configuration are written before
 * the program starts. At the end the clock is stopped, and the reference has to leave the page.
 */
#include <gmock/gmock.h>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "services/lcu/client_http.hpp"
#include "support/certificates.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_game.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/program/started_program.hpp"

// What the player is shown of his lane opponent, on the screen and on this machine.
namespace tarnivel::test {
namespace {

// The player is on level 6 and has spent five points. His game speaks Chinese, and the program English.
Json match_at(double game_time) {
    // Works on the story's match and changes just what this test is about. The abilities add up to
    // 2 + 1 + 2 + 0 = 5 points, which at level 6 leaves the one that unspentPoints must show.
    Json match = story_at(game_time);
    match.member("allPlayers").item(2).set("level", 6);
    // The test expects the key "syndra" and the words "Against Syndra" for this name, so it can't
    // pass if the game's own text is merely copied to the page.
    match.member("allPlayers").item(7).set("championName", "暗黑元首");
    match.member("activePlayer")
        .set("abilities", parsed(R"({"Q":{"abilityLevel":2},"W":{"abilityLevel":1},"E":{"abilityLevel":2},
                                     "R":{"abilityLevel":0}})"));
    match.member("gameData").set("gameVersion", "16.15.1");
    return match;
}

TEST(LaneOpponent, IsShownOnceTheMatchHasBegun) {
    Profile profile;
    Display display{1280, 720};
    setenv("DISPLAY", display.name().c_str(), 1);
    ScriptedGame game;
    ScriptedLeagueClient client;
    const fs::path authority = profile.data_folder() / "authority.pem";
    profile.store_settings(parsed(R"({"authSession": {"token": "t"}, "clientLocale": "en-US"})"));
    replace_file(authority, local_certificate().certificate).value();
    fs::create_directories(client.folder() / "Config");
    // This scale must come back as hudScale in the reference.
    replace_file(client.folder() / "Config/game.cfg", "[HUD]\nGlobalScale=0.5\n").value();
    StartedProgram program(profile, display,
                           {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"}, {"TARNIVEL_LIVE_CLIENT_CA", authority}}});
    program.wait_for_main_window();
    // Fills the display from its corner, so places on the page can be judged as shares of the
    // whole screen.
    ScriptedGameWindow window({0, 0, 1280, 720}, display.name());
    SocketListener listener;

    // The facts are of use only while the game's clock runs.
    std::jthread running([&game](const std::stop_token& stop) {
        const Scope scope(system_clock(), stop);
        // Starts short of the 35 seconds at which the reference may appear: 20 steps of 0.25 lead
        // there, about five seconds of real time. The hidden state is thus seen before the shown
        // one.
        for (double time = 30; !stop.stop_requested(); time += 0.25) {
            game.show(match_at(time));
            static_cast<void>(scope.sleep(250ms));
        }
    });
    client.update(lcu::resource::gameflow_phase, "InProgress");
    client.update(lcu::resource::gameflow_session, story_session());

    Json reference = listener.next("COACH_REFERENCE_UPDATE");
    // Checks both sides of the limit: an update that doesn't show the reference must be from
    // before 35, and the first that does must be from 35 or later.
    while (reference["show"] != Json(true)) {
        EXPECT_LT(reference["gameTime"].as_f64(), 35);
        reference = listener.next("COACH_REFERENCE_UPDATE");
    }
    EXPECT_GE(reference["gameTime"].as_f64(), 35);
    EXPECT_EQ(reference["championKey"], Json("syndra"));
    EXPECT_EQ(reference["ownSkillUpgrade"]["unspentPoints"], Json(1));
    while (reference["ownSkillHud"].is_null()) reference = listener.next("COACH_REFERENCE_UPDATE");
    EXPECT_EQ(reference["ownSkillHud"]["hudScale"], Json(0.5));
    // The third number is the width of the scripted game window.
    EXPECT_EQ(reference["ownSkillHud"]["clientRect"][2], Json(1280.0));

    // The point is told of once it has been left for a while, above the abilities that it could go to.
    const Json points = program.wait_until("overlay-main", "document.querySelector('.skill-points')?.innerText");
    EXPECT_THAT(std::string(*points.as_text()), testing::HasSubstr("1 skill point left"));
    // On a page of 1280 by 720 this asks for a left edge beyond 448, a right edge before 768, a
    // top below 360 and a bottom above 648.
    EXPECT_EQ(program.evaluate("overlay-main", R"((() => {
        const { left, right, top, bottom } = document.querySelector(".skill-points").getBoundingClientRect();
        return left > 0.35 * innerWidth && right < 0.6 * innerWidth && top > innerHeight / 2 && bottom < 0.9 * innerHeight;
    })())"),
              Json(true));
    const Json panel = program.evaluate("overlay-main", "document.querySelector('.opponent').innerText");
    EXPECT_THAT(std::string(*panel.as_text()), testing::HasSubstr("Against Syndra"));

    // The light is sent again whenever the expression is tried, so it doesn't matter if the page
    // wasn't listening at first. A panel that is still missing gives undefined, and a comparison
    // with that is false, so the wait goes on until both are there.
    program.wait_until("overlay-main", R"((() => {
        const light = { sourceKey: "ward", label: "Ward river" };
        window.tarnivel?.emitTo("overlay-main", "tarn:reminder-light-update", [light]);
        const [lights, opponent] = ["lights", "opponent"].map((panel) => document.querySelector(`.${panel}`)?.getBoundingClientRect());
        return lights?.bottom < opponent?.top; // neither covers the other
    })())");
    // Ends the loop that moves the clock, but the last match remains on show. The reference must
    // go because time stands still, not because the match has ended.
    running.request_stop();
    program.wait_until("overlay-main", "!document.querySelector('[data-surface=starter-reference]')");
}

}
}
