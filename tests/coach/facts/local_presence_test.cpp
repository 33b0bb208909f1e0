/*
 * Puts champions on a line of the map, all at y 5000, so that distances are plain differences of
 * x, and checks who counts as near the player. Names are listed when a champion is surely near,
 * while the counts also take in those who may be. The first tests use minimap icons alone; the
 * last adds tracked estimates, whose radius makes a place more or less sure.
 */
#include "coach/facts/local_presence.hpp"
#include <gmock/gmock.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::uint64_t now = 50'000;

Json player(std::string_view name, std::string_view team, bool dead = false) {
    return Json::object({{"summonerName", name}, {"championName", name}, {"team", team}, {"isDead", dead}});
}

LiveMatch match(std::initializer_list<Json> others, bool dead = false) {
    Json players = Json::array(others);
    // The player goes in last, so the others keep the indexes of their order in the call and
    // Ahri's is their number.
    players.push(player("Ahri", "ORDER", dead));
    return live_match(
        Json::object({{"activePlayer", Json::object({{"summonerName", "Ahri"}})}, {"allPlayers", players}}));
}

Json icon(std::string_view champion, std::string_view team, std::optional<double> x) {
    Json entry = Json::object({{"championName", champion}, {"team", team}, {"confidence", 0.9}});
    // Without x the icon has no coordinates: seen, but not placed.
    if (x) entry.set("game_coord", Json::object({{"x", *x}, {"y", 5000}}));
    return entry;
}

Json seen(std::initializer_list<Json> icons, std::uint64_t observed_at = now) {
    return Json::object({{"availability", Json::object({{"usable", true}})},
                         {"observedAtMs", observed_at},
                         {"minimap_positions", Json::array(icons)}});
}

TEST(LocalPresence, FindsWhoStandsNearThePlayer) {
    const LiveMatch snapshot = match({player("Jinx", "ORDER"), player("Leona", "ORDER"), player("Zed", "CHAOS")});
    // Near reaches to 2200 inclusive: Jinx at 7200 is in, Leona at 7201 is out. The player is
    // counted among her own allies.
    const auto presence = evaluate_local_presence(snapshot,
                                                  seen({icon("Ahri", "ally", 5000), icon("Jinx", "ally", 7200),
                                                        icon("Leona", "ally", 7201), icon("Zed", "enemy", 4000)}),
                                                  now);
    ASSERT_TRUE(presence);
    EXPECT_THAT(presence->near_allies, ElementsAre("ahri", "jinx"));
    EXPECT_THAT(presence->near_enemies, ElementsAre("zed"));
    // Roster indexes: Jinx 0, Zed 2 and Ahri herself 3.
    EXPECT_THAT(presence->near_players, ElementsAre(0, 2, 3));
    EXPECT_EQ(presence->ally_count, 2u);
    EXPECT_EQ(presence->enemy_count, 1u);
    EXPECT_FALSE(presence->incomplete);
}

TEST(LocalPresence, GivesNoAnswerWhenTheMinimapCannotBeTrusted) {
    const LiveMatch snapshot = match({});
    const Json own = icon("Ahri", "ally", 5000);
    // A picture may be 1500 ms old, no older, and must not come from the future.
    EXPECT_TRUE(evaluate_local_presence(snapshot, seen({own}, now - 1500), now));
    EXPECT_FALSE(evaluate_local_presence(snapshot, seen({own}, now - 1501), now));
    EXPECT_FALSE(evaluate_local_presence(snapshot, seen({own}, now + 1), now));
    EXPECT_FALSE(evaluate_local_presence(snapshot, seen({own, own}), now)) << "two players";
    EXPECT_FALSE(evaluate_local_presence(snapshot, seen({}), now));
    EXPECT_FALSE(evaluate_local_presence(snapshot, {}, now));
    EXPECT_FALSE(evaluate_local_presence({}, seen({own}), now));
}

TEST(LocalPresence, WhatCannotBePlacedStillCounts) {
    // With two Zeds in the match the icon cannot be tied to one of them, so he is counted but not
    // named. Jinx has no coordinates and is counted the same way.
    const LiveMatch snapshot = match({player("Jinx", "ORDER"), player("Zed", "CHAOS"), player("Zed", "CHAOS")});
    const auto presence = evaluate_local_presence(
        snapshot, seen({icon("Ahri", "ally", 5000), icon("Jinx", "ally", {}), icon("Zed", "enemy", 5100)}), now);
    ASSERT_TRUE(presence);
    EXPECT_THAT(presence->near_enemies, IsEmpty());
    EXPECT_EQ(presence->enemy_count, 1u);
    EXPECT_EQ(presence->ally_count, 2u);
    EXPECT_TRUE(presence->incomplete);

    std::vector<Json> crowd = {icon("Ahri", "ally", 5000)};
    for (const char* name : {"Ekko", "Vi", "Jayce", "Viktor", "Sett", "Braum"})
        crowd.push_back(icon(name, "enemy", 5100));
    Json observation = seen({});
    observation.set("minimap_positions", crowd);
    // Six enemies are seen, but a team has no more than five.
    EXPECT_EQ(evaluate_local_presence(snapshot, observation, now)->enemy_count, 5u);
}

TrackedChampionEstimate track(std::string_view champion, std::string_view relation, double x, double radius) {
    return {.champion_key = std::string(champion),
            .team = "ORDER",
            .relation = std::string(relation),
            .at = {x, 5000},
            .radius = radius};
}

TEST(LocalPresence, TracksTellWhoIsNearForSure) {
    const LiveMatch snapshot = match({player("Jinx", "ORDER"), player("Leona", "ORDER"), player("Vi", "ORDER")});
    const Json observation = seen({icon("Jinx", "ally", 7000)});

    // Leona is at most 2000 away even at the edge of her circle, so she is surely near. Vi is at
    // least 3000 away, so she is left out of the count too.
    const TrackedChampionEstimate exact[] = {track("ahri", "self", 5000, 0), track("leona", "ally", 6000, 1000),
                                             track("vi", "ally", 9000, 1000)};
    auto presence = observed_alive_state(snapshot, observation, now, exact);
    ASSERT_TRUE(presence);
    EXPECT_THAT(presence->present_allies, ElementsAre("ahri", "jinx", "leona"));
    EXPECT_EQ(presence->ally_count, 3u) << "one is surely far";

    // With 300 of doubt about the player, Jinx may be 2300 away and is no longer sure. Leona and
    // Vi have no track here, so they too may be near, which makes four.
    const TrackedChampionEstimate vague[] = {track("ahri", "self", 5000, 300)};
    presence = observed_alive_state(snapshot, observation, now, vague);
    ASSERT_TRUE(presence);
    EXPECT_THAT(presence->present_allies, ElementsAre("ahri"));
    EXPECT_EQ(presence->ally_count, 4u) << "anybody may be near";

    // The own track is too wide to use, and the observation holds only Jinx's icon to fall back
    // on.
    const TrackedChampionEstimate too_vague[] = {track("ahri", "self", 5000, 801)};
    EXPECT_FALSE(observed_alive_state(snapshot, observation, now, too_vague)) << "not on the minimap either";
    EXPECT_FALSE(observed_alive_state(match({}, true), observation, now, exact)) << "dead";
}

}
}
