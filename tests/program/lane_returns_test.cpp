/*
 * Moves a match by hand through the death and return of the middle lane opponent, and checks the
 * countdown on the overlay and the spoken warning. play() puts one moment of the match on show and
 * waits until it has been read, so the test decides which times the coach sees. Cards are then
 * taken from the listener, either the next one or those that have come so far. A second death,
 * after one more turret has fallen, must bring no card.
 */
#include <gmock/gmock.h>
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

// A dead opponent comes back to the lane: the player hears it in time, and sees how long it takes.
namespace tarnivel::test {
namespace {

// The request by which play() counts how often the match has been read.
constexpr std::string_view match_data = "GET /liveclientdata/allgamedata";

struct LaneReturns : testing::Test {
    LaneReturns() {
        setenv("DISPLAY", display.name().c_str(), 1);
        profile.store_settings(parsed(R"({"clientLocale": "en-US",
            "authSession": {"token": "t"}, "activeVisualConfig": {"coachVoiceEnabled": true}})"));
        replace_file(folder.path() / "authority.pem", local_certificate().certificate).value();
    }

    // The opponent in the middle dies at that time, for twenty seconds. The game stands until the coach has judged it.
    void play(double game_time, double death) {
        Json match = story_at(game_time);
        for (Json& player : match.member("allPlayers").items()) {
            if (std::as_const(player)["championName"].as_text() != "Syndra") continue;
            // Died at 500, he has 2 seconds left at 518 and is dead; at 524 the result is -4, so
            // he is alive and the timer is held at 0.
            const double left = death + 20 - game_time;
            player.set("isDead", left > 0);
            player.set("respawnTimer", std::max(left, 0.0));
            // The time of death serves as the number of deaths. It stays the same throughout one
            // death and rises with the next, from 500 to 600, so the two can be told apart.
            player.member("scores").set("deaths", static_cast<int>(death));
        }
        for (const char* turret : fallen)
            match.member("events").member("Events").push(
                Json::object({{"EventName", "TurretKilled"}, {"EventTime", 400.0}, {"TurretKilled", turret}}));
        game.show(std::move(match));
        // The count is taken after the match is on show. Of two further requests, the second shows
        // that the coach has come round again after reading it. A failure here ends play() only,
        // not the test that called it.
        ASSERT_TRUE(game.wait_for(match_data, game.times_seen(match_data) + 2));
    }

    static bool tells_return(const Json& card) { return card["laneReturnDecision"].is_object(); }
    static std::vector<Json> cards(SocketListener& listener) {
        std::vector<Json> found;
        // These messages come whole, with their content under "data", while next() hands out the
        // content itself.
        for (const Json& message : listener.until_now())
            if (tells_return(message["data"])) found.push_back(message["data"]);
        return found;
    }

    Profile profile;
    Display display{1920, 1080};
    TemporaryFolder folder;
    ScriptedGame game;
    ScriptedLeagueClient client;
    // Turrets that play() reports as killed, all at 400. A test may add to them between two
    // moments.
    std::vector<const char*> fallen{"Turret_T2_R_03_A"};
};

TEST_F(LaneReturns, AreSpokenOnceAndCountedDown) {
    StartedProgram program{profile,
                           display,
                           {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"},
                                            {"TARNIVEL_LIVE_CLIENT_CA", (folder.path() / "authority.pem").string()}}}};
    program.wait_for_main_window();
    const ScriptedGameWindow window({100, 50, 1280, 720}, display.name());
    SocketListener listener;
    client.update(lcu::resource::gameflow_phase, "InProgress");
    client.update(lcu::resource::gameflow_session, story_session());

    play(500, 500);
    program.wait_until("overlay-main", R"(/^Syndra back ~\d+ s$/.test(
        document.querySelector("[data-surface=lane-return-timers]")?.textContent ?? ""))");
    // Two seconds before he is alive again is too early for the warning.
    play(518, 500);
    EXPECT_THAT(cards(listener), testing::IsEmpty());
    play(524, 500);
    const Json card = listener.next("LIVE_GUIDANCE_UPDATE", tells_return);
    // He is alive again at 520, so arrival is put 17 seconds later, and the card at 524 comes 13
    // seconds ahead of it.
    EXPECT_EQ(card["laneReturnDecision"]["arrivalAtGameTime"], Json(537.0));
    EXPECT_EQ(card["speech"]["text"], Json("The enemy mid laner may be returning."));
    // Still the same death and still before 537, yet the warning must not be repeated.
    play(527, 500);
    EXPECT_THAT(cards(listener), testing::IsEmpty());

    fallen.push_back("Turret_T1_C_05_A");
    // These moments lie as far from the death as 500 and 524 did, where the second brought a card.
    // With the further turret gone, none may come, and the countdown must leave the page.
    play(600, 600);
    play(624, 600);
    EXPECT_THAT(cards(listener), testing::IsEmpty());
    program.wait_until("overlay-main", "!document.querySelector('[data-surface=lane-return-timers]')");
}

}
}
