/*
 * Plays a top lane match in which the opponent lies dead, and checks that the advice on the screen
 * follows what is heard of the enemy jungler. A thread moves the game's clock and shows the match
 * anew, while the test reads guidance cards from a socket listener. Through that same listener it
 * sends where the jungler was last seen, then waits for the status to change. The two threads
 * share the fixture's clock, which also measures how soon the last change came.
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

// An opponent is dead: whether his lane is safe depends on their jungler, of whom others tell.
namespace tarnivel::test {
namespace {

// The player's opponent is dead for a minute.
Json top_lane_at(double game_time) {
    Json match = with_player_in("TOP", story_at(game_time));
    for (Json& player : match.member("allPlayers").items()) {
        if (std::as_const(player)["championName"].as_text() != "Syndra") continue;
        player.set("isDead", true);
        // The moment of return stays at 660 while the clock runs: at 600 there are 60 seconds
        // left, at 610 there are 50. A fixed timer would push the return further away with every
        // step.
        player.set("respawnTimer", 660 - game_time);
    }
    return match;
}

struct LaneChance : testing::Test {
    LaneChance() {
        setenv("DISPLAY", display.name().c_str(), 1);
        profile.store_settings(parsed(R"({"authSession": {"token": "t"}})"));
        replace_file(folder.path() / "authority.pem", local_certificate().certificate).value();
    }

    // The next card about a status other than these, and when it came
    struct Status {
        std::string text;
        double game_time = 0;
    };
    // Passes over cards until one has a status that is not among the others, so repeats of an
    // earlier status do no harm. The time is the fixture's clock as the card is taken up, not a
    // value from the card.
    Status next_status(SocketListener& listener, Words others) const {
        for (;;) {
            const Json card = listener.next("LIVE_GUIDANCE_UPDATE");
            const Json& bubble = card["statusBubble"];
            const std::string text = card["show"].as_bool() == false
                                         ? "gone"
                                         : fmt::format("{} {}", text_of(bubble["tone"]), text_of(bubble["label"]));
            // An empty tone and an empty label leave just the space between them, which is no
            // status.
            if (text != " " && !one_of(text, others)) return {text, game_time};  // others have something to tell, too
        }
    }

    Profile profile;
    Display display{1920, 1080};
    TemporaryFolder folder;
    ScriptedGame game;
    ScriptedLeagueClient client;
    // Atomic because the running thread writes it while next_status reads it. There is one writer,
    // so adding by a read and a write loses nothing.
    std::atomic<double> game_time = 600;
};

TEST_F(LaneChance, DependsOnTheirJungler) {
    StartedProgram program(profile, display,
                           {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"},
                                            {"TARNIVEL_LIVE_CLIENT_CA", folder.path() / "authority.pem"}}});
    program.wait_for_main_window();
    program.invoke("main", "settings_save_beta_coach_features",
                   parsed(R"({"payload": {"TOP": {"statusLights": true}}})"));
    const ScriptedGameWindow window({100, 50, 1280, 720}, display.name());
    SocketListener listener;
    client.update(lcu::resource::gameflow_phase, "InProgress");
    client.update(lcu::resource::gameflow_session, with_player_in("TOP", story_session()));

    // Declared last, so it is stopped and joined before the listener, the window and the program
    // go. A quarter of a second is added per 250 ms, which keeps the game's clock near real time.
    std::jthread running([this](const std::stop_token& stop) {
        const Scope scope(system_clock(), stop);
        for (; !stop.stop_requested(); game_time = game_time + 0.25) {
            game.show(top_lane_at(game_time));
            static_cast<void>(scope.sleep(250ms));
        }
    });

    const std::string unsure = "prepare 对位阵亡敌野未明", safe = "go 对位阵亡";
    EXPECT_EQ(next_status(listener, {"gone"}).text, unsure);
    listener.send("JUNGLE_RUNTIME_EVIDENCE_UPDATE", parsed(R"({"enemyJunglerLastSeen": {"side": "bot"}})"));
    EXPECT_EQ(next_status(listener, {unsure, "gone"}).text, safe);
    // Taken before the message is sent, so that the limit covers the whole way to the card: told
    // at 604.25, the status must be gone by 607.25.
    const double told = game_time;
    listener.send("JUNGLE_RUNTIME_EVIDENCE_UPDATE", parsed(R"({"enemyJunglerLastSeen": {"side": "top"}})"));
    const Status last = next_status(listener, {safe});
    EXPECT_EQ(last.text, "gone");
    EXPECT_LE(last.game_time - told, 3);
}

}
}
