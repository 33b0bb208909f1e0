/*
 * Puts a scripted match beside the program and checks when the coach reads it and what phase it
 * tells. The fixture keeps the game, the client and the settings: start() writes the settings and
 * launches the program, begin_match() has the client report a running match, and set_game_time()
 * moves the clock. With a session in the settings the phases must arrive at the listener; without
 * one, the game must not be asked at all.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "services/lcu/client_http.hpp"
#include "support/certificates.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/scripted_game.hpp"
#include "support/net/socket_listener.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// The coach during a match, as a page or tool on this machine sees it.
namespace tarnivel::test {
namespace {

constexpr std::string_view match_data = "GET /liveclientdata/allgamedata";

struct DuringAMatch : testing::Test {
    Profile profile;
    Display display;
    TemporaryFolder folder;
    ScriptedGame game;
    ScriptedLeagueClient client;

    void begin_match() {
        client.update(lcu::resource::gameflow_phase, "InProgress");
        client.update(lcu::resource::gameflow_session, parse_json(R"({"phase": "InProgress", "gameData": {
            "gameId": 7001, "queue": {"id": 420, "mapId": 11, "gameMode": "CLASSIC"}}})")
                                                           .value());
    }

    // Settings and certificate are on disk before the program is launched by the return, so its
    // first look finds both. Whether the player is signed in depends on the settings given here.
    StartedProgram start(const Json& settings) {
        profile.store_settings(settings);
        const fs::path authority = folder.path() / "authority.pem";
        replace_file(authority, local_certificate().certificate).value();
        return {profile,
                display,
                {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"}, {"TARNIVEL_LIVE_CLIENT_CA", authority.string()}}}};
    }
    // Changes the clock alone and leaves the rest of the match as it was last shown.
    void set_game_time(double seconds) {
        Json match = game.match();
        match.member("gameData").set("gameTime", seconds);
        game.show(std::move(match));
    }
    // Empty as long as there is no log, so that it can be asked for repeatedly while the program
    // starts.
    std::string log() const { return read_file(profile.data_folder() / "logs" / "tarnivel.log").value_or(""); }
};

TEST_F(DuringAMatch, TheCoachTicksAndTellsTheMatchsPhase) {
    set_game_time(100);
    StartedProgram program = start(Json::object({{"authSession", Json::object({{"token", "t"}})}}));
    // The comma makes the listener wait for "main_ready": its left side is finished before the
    // right one connects.
    SocketListener listener = (program.wait_for("main_ready"), SocketListener());
    begin_match();
    EXPECT_EQ(listener.next("MAINLINE_PHASE_UPDATE")["phase"], Json("opening"));

    // Each time is on show until the coach has read it twice.
    for (double time : {839.9, 840.0, 1500.0}) {
        set_game_time(time);
        ASSERT_TRUE(game.wait_for(match_data, game.times_seen(match_data) + 2));
    }
    // The update after the opening carries 840.0, so 839.9 brought none: the phase changes at 840
    // exactly, and is told when it changes.
    EXPECT_EQ(listener.next("MAINLINE_PHASE_UPDATE")["gameTime"], Json(840.0));
    EXPECT_EQ(listener.next("MAINLINE_PHASE_UPDATE")["phase"], Json("late"));
    EXPECT_THAT(log(), testing::HasSubstr("realtime coach heartbeat"));
}

TEST_F(DuringAMatch, NothingIsReadForWhoIsNotSignedIn) {
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    begin_match();
    constexpr std::string_view skipped = "realtime coach tick skipped";
    // The log has to show that a tick came and was skipped. Without this wait, a count of zero
    // might only mean that the coach hadn't started.
    ASSERT_TRUE(eventually([&] { return log().contains(skipped); }));
    EXPECT_EQ(game.times_seen(match_data), 0);
}

}
}
