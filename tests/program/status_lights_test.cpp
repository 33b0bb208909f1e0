/*
 * Plays a match for the middle lane with the status lights on and follows the cards that the
 * program sends out. One test checks that the end of a light leaves another card in the overlay
 * alone, the other that a dead opponent leads to a card of the tone "prepare". Settings and
 * certificate are written by the fixture before a program starts. The tests then switch the lights
 * on, let the client report a match in progress and read the messages from a socket listener.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/lcu/client_http.hpp"
#include "support/certificates.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_game.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/program/started_program.hpp"

namespace tarnivel::test {
namespace {

struct StatusLights : testing::Test {
    StatusLights() {
        setenv("DISPLAY", display.name().c_str(), 1);
        profile.store_settings(parsed(R"({"authSession": {"token": "t"}})"));
        // Both tests hand this path to the program in TARNIVEL_LIVE_CLIENT_CA, so the file has to
        // be there before the start.
        replace_file(folder.path() / "authority.pem", local_certificate().certificate).value();
    }

    void switch_lights(StartedProgram& program, bool on) {
        const Json choices = Json::object({{"MID", Json::object({{"statusLights", on}})}});
        program.invoke("main", "settings_save_beta_coach_features", Json::object({{"payload", choices}}));
    }

    Profile profile;
    Display display{1920, 1080};
    TemporaryFolder folder;
    ScriptedGame game;
    ScriptedLeagueClient client;
};

TEST_F(StatusLights, AnEndSparesTheReminder) {
    StartedProgram program(profile, display,
                           {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"},
                                            {"TARNIVEL_LIVE_CLIENT_CA", folder.path() / "authority.pem"}}});
    program.wait_for_main_window();
    SocketListener listener;
    switch_lights(program, true);
    const ScriptedGameWindow window({100, 50, 1280, 720}, display.name());
    client.update(lcu::resource::gameflow_phase, "InProgress");
    client.update(lcu::resource::gameflow_session, story_session());
    game.show(story_at(290));

    // The reason for an end is the part of the key after its last colon:
    // "status_clear:MID:status_visibility_changed" gives "status_visibility_changed".
    const auto next_end = [&] {
        const Json card = listener.next("LIVE_GUIDANCE_UPDATE", [](const Json& told) {
            return text_of(told["priorityKey"]).starts_with("status_clear:MID:");
        });
        const std::string_view key = text_of(card["priorityKey"]);
        return std::string(key.substr(key.rfind(':') + 1));
    };
    // The card is sent again with each attempt, because the page may not be listening yet at the
    // first. It lasts 60 seconds, so that it doesn't run out by itself while the ends of the
    // lights are awaited.
    program.wait_until("overlay-main", R"((() => {
        const card = { primaryTip: "Ward river", displayDurationMs: 60000 };
        window.tarnivel?.emitTo("overlay-main", "tarn:live-guidance-update", [card]);
        return document.querySelector(".guidance");
    })() !== null)");
    EXPECT_NE(next_end(), "status_visibility_changed");
    switch_lights(program, false);
    // Ends for other reasons may still be under way when the lights are switched off, so they are
    // passed over.
    while (next_end() != "status_visibility_changed") {
    }
    EXPECT_EQ(program.evaluate("overlay-main", "document.querySelector('.guidance')?.innerText"), Json("Ward river"));
}

TEST_F(StatusLights, AnAbsentOpponentIsAChance) {
    StartedProgram program(profile, display,
                           {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"},
                                            {"TARNIVEL_LIVE_CLIENT_CA", folder.path() / "authority.pem"}}});
    program.wait_for_main_window();
    SocketListener listener;
    switch_lights(program, true);
    client.update(lcu::resource::gameflow_phase, "InProgress");
    client.update(lcu::resource::gameflow_session, story_session());

    // The game goes on, or nothing that it says is believed.
    Json card;
    constexpr std::string_view match_data = "GET /liveclientdata/allgamedata";
    for (double time = 600; time < 640 && card.is_null(); ++time) {
        Json match = story_at(time);
        Json& opponent = match.member("allPlayers").item(7);
        opponent.set("isDead", true);
        // The timer fits the clock: 60 seconds are left at 600 and 21 at 639, so the opponent is
        // dead in every step and would return at 660.
        opponent.set("respawnTimer", 660 - time);
        game.show(std::move(match));
        for (const Json& message : listener.until_now())
            if (message["data"]["statusTone"].as_text() == "prepare") card = message["data"];
        // One more request than so far has to arrive before the clock moves on, so the program
        // gets to ask while this second is shown and the loop can't run ahead of it.
        ASSERT_TRUE(game.wait_for(match_data, game.times_seen(match_data) + 1));
    }
    EXPECT_EQ(card["statusBubble"]["stateKey"], Json("mid_push_lane_prepare_mid")) << card.to_pretty_text();
}

}
}
