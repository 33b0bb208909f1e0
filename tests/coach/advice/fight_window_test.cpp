/*
 * Checks fight detection in two stages. The first is a pure decision on one moment: match time,
 * past kills and who stands near a pit give an area and a trigger, or nothing. The second is a
 * tracker with memory, which turns a row of such sightings into one numbered episode. The
 * tracker's answers depend on the calls before, so the sightings in its tests must stay in order
 * and their times cannot be changed singly.
 */
#include "coach/advice/fight_window.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

constexpr MapPoint dragon_pit{9850, 4400}, baron_pit{5000, 10400};

LiveMatch match_at(double game_time, const char* events = "[]", bool is_dead = false) {
    Json match = parsed(R"({"activePlayer": {"riotId": "Me#1"}, "allPlayers": [
        {"riotId": "Me#1", "riotIdGameName": "Me", "team": "ORDER"},
        {"riotId": "Foe#1", "riotIdGameName": "Foe", "team": "CHAOS"}]})");
    // Item 0 is Me, the active player, so `is_dead` concerns the player's own champion.
    match.member("allPlayers").item(0).set("isDead", is_dead);
    match.set("gameData", Json::object({{"gameTime", game_time}}));
    match.set("events", Json::object({{"Events", parsed(events)}}));
    return live_match(match);
}

LocalPresence six_players(MapPoint at) {
    // Three on each side is the smallest group these tests accept as a fight; 0 and 1 correspond
    // to the places of Me and Foe in `match_at`.
    return {.near_allies = {"a", "b", "c"},
            .near_enemies = {"d", "e", "f"},
            .near_players = {0, 1},
            .at = at,
            .observed_at_ms = 5};
}

TEST(FightWindow, BothTeamsGatherWhereAGreatMonsterIsDue) {
    struct Case {
        double game_time;
        MapPoint at;
        const char *events, *expected;
    };
    // A monster counts from 90 seconds before it is due: the first dragon is due at 300, so 210 is
    // in and 209 is not, and a dragon killed at 500 is due again at 800, hence 710. The distance
    // limit is 2200, inclusive. At 1109 a slain herald leaves nothing, as baron, due at 1200, is
    // still 91 seconds off. In the last two rows a kill 8.1 seconds old and one of a Stranger
    // start no fight, but two recent kills between Me and Foe do.
    const Case cases[] = {
        {209, dragon_pit, "[]", ""},  // 91 seconds before
        {210, dragon_pit, "[]", "dragon prefight_objective"},
        {300, {9850, 4400 + 2200}, "[]", "dragon multi_member_convergence"},
        {300, {9850, 4400 + 2201}, "[]", ""},
        {710, dragon_pit, R"([{"EventName": "DragonKill", "EventTime": 500}])", "dragon prefight_objective"},
        {500, baron_pit, "[]", "voidgrubs multi_member_convergence"},
        {500, baron_pit, R"([{"EventName": "HordeKill", "EventTime": 490}, {"EventName": "HordeKill", "EventTime": 491},
             {"EventName": "HordeKill", "EventTime": 492}])",
         ""},
        {1109, baron_pit, "[]", "herald multi_member_convergence"},
        {1109, baron_pit, R"([{"EventName": "HeraldKill", "EventTime": 950}])", ""},
        {1110, baron_pit, "[]", "baron prefight_objective"},
        {300, dragon_pit,
         R"([{"EventName": "ChampionKill", "EventTime": 291.9, "KillerName": "Me", "VictimName": "Foe"},
             {"EventName": "ChampionKill", "EventTime": 295, "KillerName": "Me", "VictimName": "Foe"},
             {"EventName": "ChampionKill", "EventTime": 296, "KillerName": "Me", "VictimName": "Stranger"}])",
         "dragon multi_member_convergence"},
        {300, dragon_pit,
         R"([{"EventName": "ChampionKill", "EventTime": 295, "KillerName": "Me", "VictimName": "Foe"},
             {"EventName": "ChampionKill", "EventTime": 296, "KillerName": "Foe", "VictimName": "Me"}])",
         "dragon fight_started"},
    };
    for (const Case& c : cases) {
        const auto fight = detect_objective_fight_window(match_at(c.game_time, c.events), six_players(c.at));
        EXPECT_EQ(fight ? fight->area + " " + fight->trigger_type : "", c.expected) << c.game_time << c.events;
    }

    LocalPresence few = six_players(dragon_pit);
    // One enemy fewer leaves three against two, which is no longer a gathering of both teams.
    few.near_enemies.erase("d");
    EXPECT_FALSE(detect_objective_fight_window(match_at(300), few));
    EXPECT_FALSE(detect_objective_fight_window(match_at(300), {})) << "nobody knows who is near";
    EXPECT_FALSE(detect_objective_fight_window(match_at(300, "[]", true), six_players(dragon_pit)));
}

struct Watcher {
    // Kept between calls: it carries the row of sightings, the current episode and the running
    // number from one `see` to the next.
    ObjectiveFightTracker tracker;
    std::string champion = "Kai'Sa";

    // The episode's id, or empty
    std::string see(std::uint64_t now_ms, std::string_view area = "dragon") {
        const auto episode = track_objective_fight_episode(
            tracker, champion, TeamfightEpisode{.area = std::string(area), .observed_at_ms = now_ms}, now_ms);
        return episode ? episode->episode_id : "";
    }
    void see_nothing(std::uint64_t now_ms) {
        EXPECT_FALSE(track_objective_fight_episode(tracker, champion, {}, now_ms));
    }
};

TEST(FightWindow, OneFightIsOneEpisode) {
    Watcher watcher;
    for (std::uint64_t at : {100'000, 101'000, 102'000}) EXPECT_EQ(watcher.see(at), "");
    // An episode needs 3'000 ms of sightings. Its id joins the champion in plain lower case, a
    // running number and the time it was recognised, not the time of the first sighting.
    EXPECT_EQ(watcher.see(103'000), "tf_kaisa_1_103000");
    watcher.see_nothing(104'000);
    // 9'999 ms after the last sighting it is still the same fight; at 122'999 the pause has
    // reached 10'000 ms and the watching starts over.
    EXPECT_EQ(watcher.see(112'999), "tf_kaisa_1_103000");

    // Another one begins after a pause or at another monster, and is watched first.
    for (std::uint64_t at : {122'999, 124'000, 125'000}) EXPECT_EQ(watcher.see(at), "");
    EXPECT_EQ(watcher.see(126'000), "tf_kaisa_2_126000");
    for (std::uint64_t at : {127'000, 128'000, 129'000}) EXPECT_EQ(watcher.see(at, "baron"), "");
    EXPECT_EQ(watcher.see(130'000, "baron"), "tf_kaisa_3_130000");

    // Another champion starts afresh, so the number goes back to 1.
    watcher.champion = "Ahri";
    for (std::uint64_t at : {131'000, 132'000, 133'000}) EXPECT_EQ(watcher.see(at), "");
    EXPECT_EQ(watcher.see(134'000), "tf_ahri_1_134000");
}

TEST(FightWindow, OnlyFreshSightingsInARowMakeAnEpisode) {
    Watcher watcher;
    EXPECT_EQ(watcher.see(100'000), "");
    EXPECT_EQ(watcher.see(101'501), "") << "too long in between, so it begins here";
    EXPECT_EQ(watcher.see(103'000), "");
    // The gap of exactly 1'500 ms still continues the row, but only 2'999 ms have passed since it
    // began at 101'501.
    EXPECT_EQ(watcher.see(104'500), "");
    // This sighting is 1'600 ms old when it is reported, so it is not counted, yet it does not
    // break the row either: the next fresh one completes it.
    const auto old = track_objective_fight_episode(
        watcher.tracker, watcher.champion, TeamfightEpisode{.area = "dragon", .observed_at_ms = 103'000}, 104'600);
    EXPECT_FALSE(old);
    EXPECT_EQ(watcher.see(104'700), "tf_kaisa_1_104700");
}

}
}
