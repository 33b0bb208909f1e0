/*
 * Checks what is learned of a match from its snapshots together with the watched game: whether it
 * is a usual queue, whether it is on map 11, and how a practice session goes on. One state is
 * updated again and again, with the time handed in.
 */
#include "services/sidecar/match_state.hpp"
#include <gtest/gtest.h>

namespace tarnivel::sidecar {
namespace {

Json match(std::string_view mode, int map, double time, int players = 1) {
    Json all = Json::array();
    for (int i = 0; i < players; ++i)
        all.push(Json::object({{"riotId", fmt::format("Player{}#1", i)}, {"team", "ORDER"}}));
    return Json::object({{"activePlayer", Json::object({{"riotId", "Player0#1"}})},
                         {"allPlayers", std::move(all)},
                         {"gameData", Json::object({{"gameMode", mode}, {"mapNumber", map}, {"gameTime", time}})}});
}

TEST(MatchState, KnowsTheUsualQueues) {
    struct Case {
        const char* queue;
        int map;
        bool classic;
    };
    // Queue and map have to fit together: 420 counts on map 11 but not on map 12. The id may be a
    // number or digits in quotes, and neither "-420" nor null will do. on_rift looks at the map
    // alone.
    for (const Case& c : {Case{"420", 11, true},
                          {"\"430\"", 11, true},
                          {"450", 12, false},
                          {"420", 12, false},
                          {"\"-420\"", 11, false},
                          {"null", 11, false}}) {
        // Doubled braces are plain ones to fmt. The id goes in as it stands, so "430" with its
        // quotes becomes a JSON string.
        const Json session = parse_json(fmt::format(R"({{"gameData": {{"queue": {{"id": {}}}}}}})", c.queue)).value();
        MatchState state;
        const WatchedGame game{.in_game = true, .game_id = 1, .queue_id = queue_id_of(session)};
        update_match_state(state, match("CLASSIC", c.map, 1), game, 0);
        EXPECT_EQ(state.classic_queue, c.classic) << c.queue;
        EXPECT_EQ(state.on_rift, c.map == 11);
    }
}

TEST(MatchState, FollowsAPracticeSession) {
    MatchState state;
    const WatchedGame game{.in_game = true, .game_id = 5, .queue_id = 3140};
    // Returns a copy of the practice state, which later updates don't touch.
    const auto see = [&](const Json& snapshot, std::uint64_t now) {
        update_match_state(state, snapshot, game, now);
        return state.practice;
    };
    // A second player rules out a practice session, and so does a game time of more than a day.
    EXPECT_FALSE(see(match("PRACTICETOOL", 11, 10, 2), 1).active);
    EXPECT_FALSE(see(match("PRACTICETOOL", 11, 86'400.5), 1).active);
    EXPECT_TRUE(see(match("PRACTICETOOL", 11, 100), 1000).active);
    EXPECT_EQ(see(match("PRACTICETOOL", 11, 100), 2000).last_progress_ms, 1000u) << "paused";
    EXPECT_EQ(see(match("PRACTICETOOL", 11, 101), 3000).last_progress_ms, 3000u);
    EXPECT_EQ(state.practice.started_ms, 1000u);
    // The clock fell from 101 to 50, so the session starts over at 4000.
    EXPECT_EQ(see(match("PRACTICETOOL", 11, 50), 4000).started_ms, 4000u) << "begun anew";
}

}
}
