/*
 * Derives from the kill events when each objective comes next, who took the dragons and what to
 * announce soon. A snapshot with fixed players gets its events as JSON text, goes through
 * live_match and then into the timers. The table covers the list of timers and the choice of the
 * next one; the later tests cover the counting of dragons and the short list of what is near.
 */
#include "coach/facts/objective_timers.hpp"
#include <gmock/gmock.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

// Two players of each team; Twin is a name that both have.
Json match_with(const char* events) {
    // The gameTime of 0 doesn't matter to objective_timers, which is given its time as an
    // argument. objective_timer_entries gets none, so its test sets the time in the snapshot.
    Json snapshot = parsed(R"({"gameData": {"gameTime": 0, "mapNumber": 11}, "activePlayer": {"riotId": "Me#1"},
        "allPlayers": [{"riotId": "Me#1", "riotIdGameName": "Me", "team": "ORDER"},
                       {"riotId": "Twin#1", "riotIdGameName": "Twin", "team": "ORDER"},
                       {"riotId": "They#1", "riotIdGameName": "They", "team": "CHAOS"},
                       {"riotId": "Twin#2", "riotIdGameName": "Twin", "team": "CHAOS"}]})");
    snapshot.set("events", Json::object({{"Events", parsed(events)}}));
    return snapshot;
}

struct TimerCase {
    // Becomes part of the test's name, so it must be unique and made of letters, digits and
    // underscores.
    const char* name;
    const char* events;
    double game_time;
    std::vector<std::string> timers;  // "dragon:300"; "-" for one that is gone
    std::string_view next;
    bool is_uncertain = false;
};
struct ObjectiveTimers : testing::TestWithParam<TimerCase> {};

TEST_P(ObjectiveTimers, FollowTheEvents) {
    const auto& [name, events, game_time, timers, next, is_uncertain] = GetParam();
    const ObjectiveTimerSet set = objective_timers(live_match(match_with(events)), game_time);
    std::vector<std::string> told;
    for (const ObjectiveTimer& timer : set.timers)
        told.push_back(
            fmt::format("{}:{}", timer.objective, timer.is_gone ? "-" : std::to_string(int(timer.spawns_at))));
    EXPECT_EQ(told, timers);
    // One that is still to come goes before one that is already there: at 510 the dragon has been
    // up since 300, yet the herald of 900 is next. When nothing is left to come, at 1300, the
    // dragon is named.
    const ObjectiveTimer* found = set.find("next", game_time);
    EXPECT_EQ(found ? found->objective : "", next);
    EXPECT_EQ(set.is_dragon_uncertain, is_uncertain);
}

// Stops inside the last KillerName, so that a test can add the name, the dragon's type and the
// closing brackets. Event 2 is there twice on purpose and must count once.
constexpr const char* four_dragons = R"([
    {"EventID": 1, "EventName": "DragonKill", "EventTime": 310.5, "KillerName": "Me", "DragonType": "Fire"},
    {"EventID": 2, "EventName": "DragonKill", "EventTime": 620, "KillerName": "Me", "DragonType": "Air"},
    {"EventID": 2, "EventName": "DragonKill", "EventTime": 620, "KillerName": "Me", "DragonType": "Air"},
    {"EventID": 3, "EventName": "DragonKill", "EventTime": 930, "KillerName": "Me", "DragonType": "Water"},
    {"EventID": 4, "EventName": "DragonKill", "EventTime": 1240, "KillerName": ")";

// Three grubs killed, by whichever team, end them; without any kill they and the herald are gone
// by 1300. A dragon returns 300 seconds after its death (1300 to 1600), Baron after 360 (1400 to
// 1760).
INSTANTIATE_TEST_SUITE_P(
    All, ObjectiveTimers,
    testing::Values(
        TimerCase{"nothing_happened", "[]", 100, {"dragon:300", "grubs:480", "herald:900", "baron:1200"}, "dragon"},
        TimerCase{"grubs_are_gone",
                  R"([{"EventID": 1, "EventName": "HordeKill", "EventTime": 500, "KillerName": "Me"},
                      {"EventID": 2, "EventName": "HordeKill", "EventTime": 501, "KillerName": "They"},
                      {"EventID": 3, "EventName": "HordeKill", "EventTime": 502, "KillerName": "They"}])",
                  510,
                  {"dragon:300", "grubs:-", "herald:900", "baron:1200"},
                  "herald"},
        TimerCase{"baron_comes_back",
                  R"([{"EventID": 1, "EventName": "DragonKill", "EventTime": 1300, "KillerName": "They",
                       "DragonType": "Fire"},
                      {"EventID": 2, "EventName": "BaronKill", "EventTime": 1400, "KillerName": "Me"}])",
                  1500,
                  {"dragon:1600", "grubs:-", "herald:-", "baron:1760"},
                  "dragon"},
        TimerCase{
            "all_that_is_left_is_there", "[]", 1300, {"dragon:300", "grubs:-", "herald:-", "baron:1200"}, "dragon"}),
    [](const auto& each) { return each.param.name; });

TEST(ObjectiveTimersOf, DragonsOfBothTeams) {
    const std::string begin = four_dragons;
    const Json mine = match_with((begin + R"(Me", "DragonType": "Hextech"}])").c_str());
    ObjectiveTimerSet set = objective_timers(live_match(mine), 1300);
    // The fourth dragon of one team makes the next one an elder, which takes 360 seconds: 1240 +
    // 360 = 1600.
    EXPECT_EQ(set.timers[0].objective, "elder");
    EXPECT_EQ(set.timers[0].spawns_at, 1600);
    EXPECT_EQ(set.own_dragons, 4);
    EXPECT_EQ(set.find("dragon", 1300), set.timers.data()) << "who asks for the dragon means this one";

    // Twin plays on both sides, so the fourth dragon counts in the total but for neither team. The
    // player is now They, which makes the three dragons of Me the enemy's.
    const Json doubtful = changed(match_with((begin + R"(Twin", "DragonType": "Hextech"}])").c_str()),
                                  R"({"activePlayer": {"riotId": "They#1"}})");
    set = objective_timers(live_match(doubtful), 1300);
    EXPECT_TRUE(set.is_dragon_uncertain);
    EXPECT_EQ(set.own_dragons, 0);
    EXPECT_EQ(set.enemy_dragons, 3);
    EXPECT_EQ(set.dragons, 4);
}

TEST(ObjectiveTimersOf, WhatComesSoon) {
    constexpr std::string_view all[] = {"dragon", "elder", "baron", "voidgrubs", "herald"}, herald[] = {"herald"};
    Json snapshot = match_with("[]");
    const auto at = [&](double time, std::span<const std::string_view> kinds) {
        snapshot.member("gameData").set("gameTime", time);
        return objective_timer_entries(live_match(snapshot), kinds);
    };
    // An objective is listed from 90 seconds before it comes: the dragon of 300 at 210 but not at
    // 209. Once it is there it drops out, so 391 lists just the grubs of 480, which are asked for
    // as "voidgrubs".
    EXPECT_THAT(at(209, all), ElementsAre());
    EXPECT_THAT(at(210, all), ElementsAre("dragon"));
    EXPECT_THAT(at(391, all), ElementsAre("grubs"));
    EXPECT_THAT(at(391, herald), ElementsAre());
    EXPECT_THAT(at(1120, all), ElementsAre("baron"));
}

}
}
