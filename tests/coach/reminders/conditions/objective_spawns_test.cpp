/*
 * Checks two steps of announcing an objective: finding its next spawn in the observed timers, and
 * deciding at which look the time before that spawn begins. The second step keeps nothing itself:
 * its memory is the returned state, which has to be passed into the next call.
 */
#include "coach/reminders/conditions/objective_spawns.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(ObjectiveSpawns, CountOnlyWhileFreshAndOfThisMoment) {
    const Json cycles =
        Json::object({{"gameId", "7"},
                      {"available", true},
                      {"observedGameTime", 100.0},
                      {"observedAtMs", 5000},
                      {"cycles", Json::array({Json::object({{"objective", "elder"}, {"spawnAtGameTime", 160.0}})})}});
    // Asking for the dragon also finds the elder. A reading from 5000 ms counts up to 3000 ms
    // later, and one made at game time 100 says nothing about 101.
    EXPECT_EQ(objective_timer_spawn(cycles, "7", "dragon", 100, 8000)->objective, "elder");
    EXPECT_FALSE(objective_timer_spawn(cycles, "7", "dragon", 100, 8001));
    EXPECT_FALSE(objective_timer_spawn(cycles, "7", "dragon", 101, 5000));
    EXPECT_FALSE(objective_timer_spawn(cycles, "8", "dragon", 100, 5000));
    EXPECT_FALSE(objective_timer_spawn(cycles, "7", "baron", 100, 5000));
}

TEST(ObjectiveSpawns, TheirWindowBeginsOnce) {
    const Json condition = Json::object({{"value", 60}});
    const ObjectiveSpawn dragon{300, "dragon"};
    // The window opens at 300 - 60 = 240, so 241 is the first look inside it.
    SpawnWindow window = objective_spawn_window(condition, dragon, 239, {}, false);
    EXPECT_EQ(window.matches, Truth::no);
    window = objective_spawn_window(condition, dragon, 241, window.state, false);
    EXPECT_EQ(window.matches, Truth::yes);
    EXPECT_EQ(objective_spawn_window(condition, dragon, 242, window.state, false).matches, Truth::no);
    const ObjectiveSpawn next{700, "dragon"};
    window = objective_spawn_window(condition, next, 400, window.state, false);
    EXPECT_EQ(objective_spawn_window(condition, next, 641, window.state, false).matches, Truth::yes)
        << "the next dragon is announced like the first";
    // With no earlier state, a look 3 seconds after the opening still counts as its beginning, and
    // one 4 seconds after doesn't.
    EXPECT_EQ(objective_spawn_window(condition, dragon, 243, {}, true).matches, Truth::yes) << "seen as it begins";
    EXPECT_EQ(objective_spawn_window(condition, dragon, 244, {}, true).matches, Truth::no);
    EXPECT_EQ(objective_spawn_window(Json::object(), dragon, 250, {}, true).matches, Truth::unknown);
}

}
}
