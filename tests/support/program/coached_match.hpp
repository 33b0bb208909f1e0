#pragma once
#include <gtest/gtest.h>
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_game.hpp"
#include "support/net/socket_listener.hpp"
#include "support/program/started_program.hpp"

namespace tarnivel::test {

// A match that the whole program coaches: its player, the League client and the game beside it.
struct CoachedMatch : testing::Test {
    explicit CoachedMatch(int screen_width = 1280, int screen_height = 800) : display(screen_width, screen_height) {}

    Profile profile;
    Display display;
    TemporaryFolder folder;
    ScriptedGame game;
    ScriptedLeagueClient client;

    StartedProgram start(const Json& settings);  // signed in, unless they say otherwise
    void begin_match(int game_id = 7001, std::string_view position = "MIDDLE");
    void play(Json match);  // the game stands like this until the coach has judged it
    // From here on the game's clock goes on, as it does for a sidecar that sees the match.
    void play_on(double game_time, std::function<Json(double)> match_at = story_at);

    static bool is_reminder(const Json& card);
    static Json next_reminder(SocketListener& listener);  // its card

private:
    TaskPool clock_;
};

}
